#pragma once

// What a person who starts a program by hand must hear in plain words.

#include "erp/foundation/Settings.h"

#include <QApplication>

#include <memory>

/// The application object of a program with windows. Nothing when there is no display, which is then said on standard
/// error.
std::unique_ptr<QApplication> CreateApplication(int& argc, char** argv);

/// The settings of the home folder. Raises ESettingError, with a text for the user, when this account cannot work in
/// it.
TSettings OpenHomeFolder();
