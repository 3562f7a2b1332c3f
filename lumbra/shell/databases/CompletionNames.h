#pragma once

class TLumbraMainViewModel;

/// Feeds the code completion, if there is one, with the current database's names until the view model ends, and binds
/// the settings to it and to the code templates.
void ServeCompletion(TLumbraMainViewModel& main);
