#pragma once

// What a person who starts a program by hand must hear in plain words.

#include "erp/foundation/Settings.h"

/// To be called before the application object is made. Without a display it says so on standard error, and answers
/// false.
bool RequireDisplay();

/// The settings of the home folder. Raises ESettingError, with a text for the user, when this account cannot work in
/// it.
TSettings OpenHomeFolder();
