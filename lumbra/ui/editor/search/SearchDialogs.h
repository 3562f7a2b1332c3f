#pragma once

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/forms/DialogForm.h"

class QFormLayout;

/// Asks what to search for, and how. A history is one entry for each line, the newest first; closing
/// with OK puts the text at its top. Other search dialogs derive from it and add rows.
class TfrmTextSearchDialog : public TDialogForm {
    Q_OBJECT
public:
    explicit TfrmTextSearchDialog(QWidget* owner = nullptr);

    bool GetSearchBackwards() const { return FBackwardButton->isChecked(); }
    void SetSearchBackwards(bool value) { (value ? FBackwardButton : FForwardButton)->setChecked(true); }
    bool GetSearchCaseSensitive() const { return FSearchCaseSensitiveCheckBox->isChecked(); }
    void SetSearchCaseSensitive(bool value) { FSearchCaseSensitiveCheckBox->setChecked(value); }
    bool GetSearchFromCursor() const { return FSearchFromCursorCheckBox->isChecked(); }
    void SetSearchFromCursor(bool value) { FSearchFromCursorCheckBox->setChecked(value); }
    bool GetSearchInSelectionOnly() const { return FSearchSelectedOnlyCheckBox->isChecked(); }
    void SetSearchInSelectionOnly(bool value) { FSearchSelectedOnlyCheckBox->setChecked(value); }
    bool GetSearchWholeWords() const { return FSearchWholeWordsCheckBox->isChecked(); }
    void SetSearchWholeWords(bool value) { FSearchWholeWordsCheckBox->setChecked(value); }
    bool GetSearchRegularExpression() const { return FRegularExpressionCheckBox->isChecked(); }
    void SetSearchRegularExpression(bool value) { FRegularExpressionCheckBox->setChecked(value); }
    QString GetSearchText() const { return FSearchTextComboBox->currentText(); }
    void SetSearchText(const QString& value) { FSearchTextComboBox->SetText(value); }
    QString GetSearchTextHistory() const { return HistoryOf(*FSearchTextComboBox); }
    void SetSearchTextHistory(const QString& value) { SetHistory(*FSearchTextComboBox, value); }

protected:
    /// A label and a combo box below those that are there.
    TZentComboBox* AddTextRow(const QString& label);
    /// At most ten entries.
    static QString HistoryOf(TZentComboBox& box);
    static void SetHistory(TZentComboBox& box, const QString& history);
    static void RememberText(TZentComboBox& box, Qt::CaseSensitivity sameEntry);
    /// When the dialog closes with OK.
    virtual void UpdateHistories();

    bool CloseQuery() override;
    void DoShow() override;

    TZentCheckBox* FSearchSelectedOnlyCheckBox = nullptr;

private:
    QWidget* CreateOptions();
    QWidget* CreateDirection();

    QFormLayout* FTextRows;
    TZentComboBox* FSearchTextComboBox = nullptr;
    TZentCheckBox* FSearchCaseSensitiveCheckBox = nullptr;
    TZentCheckBox* FSearchWholeWordsCheckBox = nullptr;
    TZentCheckBox* FSearchFromCursorCheckBox = nullptr;
    TZentCheckBox* FRegularExpressionCheckBox = nullptr;
    TZentRadioButton* FForwardButton = nullptr;
    TZentRadioButton* FBackwardButton = nullptr;
};

/// The search dialog with a row for the replacement, whose history ignores case.
class TfrmTextReplaceDialog : public TfrmTextSearchDialog {
    Q_OBJECT
public:
    explicit TfrmTextReplaceDialog(QWidget* owner = nullptr);

    QString GetReplaceText() const { return FReplaceTextComboBox->currentText(); }
    void SetReplaceText(const QString& value) { FReplaceTextComboBox->SetText(value); }
    QString GetReplaceTextHistory() const { return HistoryOf(*FReplaceTextComboBox); }
    void SetReplaceTextHistory(const QString& value) { SetHistory(*FReplaceTextComboBox, value); }

protected:
    void UpdateHistories() override;

private:
    TZentComboBox* FReplaceTextComboBox;
};
