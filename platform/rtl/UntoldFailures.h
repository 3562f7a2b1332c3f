#pragma once

/// Whether a failure that HandleException has taken still waits for the main thread, so that no user knows of it yet.
bool IsFailureUntold();
