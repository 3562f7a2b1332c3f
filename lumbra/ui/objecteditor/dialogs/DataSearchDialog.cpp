#include "lumbra/ui/objecteditor/dialogs/DataSearchDialog.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/ui/objecteditor/dialogs/SelectFields.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

TfrmDataSearchDialog::TfrmDataSearchDialog(QWidget* owner)
    : TfrmTextSearchDialog(owner), FFieldsComboBox(AddTextRow(Localize("Search in fields:")))
{
    FSearchSelectedOnlyCheckBox->hide();

    auto* panel = new QWidget(this);
    delete layout()->replaceWidget(FFieldsComboBox, panel);
    auto* button = new TZentButton(panel);
    button->SetCaption("...");
    button->setFixedSize(FFieldsComboBox->sizeHint().height(), FFieldsComboBox->sizeHint().height());
    button->OnClick = {this, &TfrmDataSearchDialog::SelectFieldsClick};

    auto* row = new QHBoxLayout(panel);
    row->setContentsMargins({});
    row->setSpacing(0);
    row->addWidget(FFieldsComboBox, 1);
    row->addWidget(button);
    setTabOrder(FFieldsComboBox, button);
}

TSearchOptions TfrmDataSearchDialog::GetOptions() const
{
    return {.gbSearchBackwards = GetSearchBackwards(),
            .gbSearchCaseSensitive = GetSearchCaseSensitive(),
            .gbSearchFromCursor = GetSearchFromCursor(),
            .gbSearchWholeWords = GetSearchWholeWords(),
            .gbSearchRegex = GetSearchRegularExpression(),
            .gsSearchText = GetSearchText(),
            .gsSearchTextHistory = GetSearchTextHistory(),
            .gsFieldsText = GetFieldsText(),
            .gsFieldsTextHistory = GetFieldsTextHistory()};
}

void TfrmDataSearchDialog::SetOptions(const TSearchOptions& value)
{
    SetSearchBackwards(value.gbSearchBackwards);
    SetSearchCaseSensitive(value.gbSearchCaseSensitive);
    SetSearchFromCursor(value.gbSearchFromCursor);
    SetSearchWholeWords(value.gbSearchWholeWords);
    SetSearchRegularExpression(value.gbSearchRegex);
    SetSearchTextHistory(value.gsSearchTextHistory);
    SetSearchText(value.gsSearchText);
    SetFieldsTextHistory(value.gsFieldsTextHistory);
    SetFieldsText(value.gsFieldsText);
}

void TfrmDataSearchDialog::UpdateHistories()
{
    TfrmTextSearchDialog::UpdateHistories();
    RememberText(*FFieldsComboBox, Qt::CaseInsensitive);
}

void TfrmDataSearchDialog::SelectFieldsClick(QObject*)
{
    QStringList selected = SplitIdentifierList(GetFieldsText(), u',');
    if (SelectFields(AvailableFields, DisplayNames, selected, Localize("Select fields"), TNoneSelected::AllColumns))
        SetFieldsText(JoinQuotedNames(selected));
}

TSearchResult ShowSearchDialog(TDataSearch& search, TDataSet& dataSet)
{
    TfrmDataSearchDialog dialog;
    dialog.SetOptions(search.SearchOptions);
    for (const TField* field : SearchableFields(dataSet)) {
        dialog.AvailableFields.append(field->GetFieldName());
        dialog.DisplayNames.append(field->GetDisplayLabel());
    }

    const QPointer<TDataSet> searched = &dataSet;
    if (dialog.ShowModal() != mrOk)
        return TSearchResult::Cancelled;
    search.SearchOptions = dialog.GetOptions();
    if (search.SearchOptions.gsSearchText.isEmpty() || !searched || !searched->GetActive())
        return TSearchResult::Cancelled;
    return RunDataSearch(search, &TDataSearch::Search, dataSet);
}
