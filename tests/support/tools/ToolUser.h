#pragma once

// A user in the windows of the desktop tools. What cannot be found or is switched off raises.

#include "tests/support/dialogs/DialogDriver.h"

#include <QTableView>

MATCHER_P(Says, text, "contains " + QString(text).toStdString())
{
    return arg.contains(QString(text));
}

/// The visible control of that name, which for a field is its caption.
template <class TControl = QWidget>
TControl& Control(const QWidget& form, const QString& name = {})
{
    for (TControl* control : form.findChildren<TControl*>(name)) {
        if (control->isVisible() && control->window() == form.window())
            return *control;
    }
    throw Exception("No control \"" + name + "\" is to be seen");
}

/// Puts the cursor into the field, and replaces its text key by key.
void TypeInto(QWidget& form, const QString& field, const QString& text);
/// A button without a caption.
void ClickNamed(QWidget& form, const QString& name);
void ChooseItem(QWidget& form, const QString& list, const QString& item);
void GoToTab(QWidget& form, const QString& title);
/// Of a menu or a popup.
void RunCommand(QWidget& form, const QString& caption);

/// What the cells of a column say, from top to bottom.
QStringList ColumnTexts(const QTableView& grid, const QString& caption);
/// Also runs what the click has queued.
void DoubleClick(QTableView& grid, int row, const QString& caption);

/// In a file or folder dialog.
TDialogDriver::TStep Choosing(const QString& path);
/// Confirms a message that must contain the text.
TDialogDriver::TStep Reading(const QString& text, const QString& answer = "OK");
