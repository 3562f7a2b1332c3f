#pragma once

#include "lumbra/ui/editor/search/SearchDialogs.h"
#include "lumbra/ui/forms/DataSearch.h"

/// The search dialog with a row for the fields to search in, whose history ignores case.
/// Its button offers AvailableFields, shown as DisplayNames.
class TfrmDataSearchDialog : public TfrmTextSearchDialog {
    Q_OBJECT
public:
    explicit TfrmDataSearchDialog(QWidget* owner = nullptr);

    QStringList AvailableFields;
    QStringList DisplayNames;

    /// Quoted names separated by commas.
    QString GetFieldsText() const { return FFieldsComboBox->currentText(); }
    void SetFieldsText(const QString& value) { FFieldsComboBox->SetText(value); }
    QString GetFieldsTextHistory() const { return HistoryOf(*FFieldsComboBox); }
    void SetFieldsTextHistory(const QString& value) { SetHistory(*FFieldsComboBox, value); }

    TSearchOptions GetOptions() const;
    void SetOptions(const TSearchOptions& value);

protected:
    void UpdateHistories() override;

private:
    void SelectFieldsClick(QObject* sender);

    TZentComboBox* FFieldsComboBox;
};

/// Asks what to search for, keeps the answer in the search's options, and runs it as RunDataSearch does.
/// Cancelled also when there was nothing to search for, or the dataset was closed meanwhile.
TSearchResult ShowSearchDialog(TDataSearch& search, TDataSet& dataSet);
