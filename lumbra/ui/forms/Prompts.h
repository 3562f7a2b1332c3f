#pragma once

// Small modal questions. Main thread only.

#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/forms/MessageWindow.h"

class TZentComboBox;
class TZentEdit;

/// A prompt above one button for each option.
class TfrmOptionDialog : public TMessageWindow {
    Q_OBJECT
public:
    TfrmOptionDialog(const QString& caption, const QString& prompt, const QStringList& options, int defaultAction,
                     int cancelAction);

    /// The cancel action until another button is pressed.
    int GetResult() const { return FResult; }

private:
    int FResult;
};

/// Shows a TfrmOptionDialog for each question.
class TOptionDialogVcl : public TObject, public IOptionDialog {
    Q_OBJECT
    Q_INTERFACES(IOptionDialog)
public:
    int GetOption(const QString& caption, const QString& prompt, const QStringList& options, int defaultAction,
                  int cancelAction) override;
};

/// A prompt beside a fixed list of values, or beside an edit when there are none.
class TfrmGenericTextInput : public TDialogForm {
    Q_OBJECT
public:
    TfrmGenericTextInput(const QString& caption, const QString& prompt, const QStringList& values,
                         const QString& value);

    QString GetValue() const;

private:
    QWidget* CreateField(const QStringList& values, const QString& value);

    TZentComboBox* FValues = nullptr;
    TZentEdit* FValue = nullptr;
};

/// Nothing when the user cancels. A value that is not among the items leaves their list without a choice.
std::optional<QString> GenericTextInput(const QString& caption, const QString& prompt, const QStringList& items,
                                        const QString& value);
