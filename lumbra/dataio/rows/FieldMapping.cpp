#include "lumbra/dataio/rows/FieldMapping.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QBoxLayout>
#include <QKeyEvent>

namespace {

const QString SourceField = QStringLiteral("SourceField");
const QString DestinationField = QStringLiteral("DestinationField");

QStringList PickListOf(const TDataSet& source)
{
    QStringList names;
    for (const TField* field : source.GetFields())
        names.append(field->GetFieldName());
    std::ranges::sort(names, [](const QString& a, const QString& b) { return CompareUnquotedText(a, b) < 0; });
    return QStringList{QString()} + names;
}

/// Empty for rows that don't show their row id, or have it in a column.
QString RowIDFieldOf(const TDataSet& dataSet)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    const int index = rows ? rows->GetTableInfoRecs().value(0).RowIDIndex : -1;
    return index < 0 ? QString() : rows->GetFieldInfoRecs()[index].FinalName;
}

bool IsMapped(const TField& field)
{
    return field.GetVisible() && field.GetFieldKind() == fkData && !TDLRecData::IsRowIndexField(field);
}

/// The destination's fields for those of the source, where no name matches.
QStringList FieldsByOrder(const TDataSet& source, const TDataSet& dest)
{
    const auto matches = [&](const TField* field) { return dest.FindField(field->GetFieldName()) != nullptr; };
    if (std::ranges::any_of(source.GetFields(), matches))
        return {};
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dest);
    QStringList all, unnumbered;
    for (const TField* field : dest.GetFields()) {
        if (!IsMapped(*field) || field->GetReadOnly() || (rows && rows->IsRowIDField(*field)))
            continue;
        all.append(field->GetFieldName());
        if (!rows || !rows->HoldsRowID(*field))
            unnumbered.append(field->GetFieldName());
    }
    return all.size() == source.GetFieldCount() ? all : unnumbered.mid(0, source.GetFieldCount());
}

} // namespace

void TZentMappingsGrid::InitColumn(TGridColumn& column)
{
    column.Properties.ReadOnly = column.Index > 0;
    if (column.Index > 0)
        return;
    column.Properties.Kind = TEditorKind::FixedList;
    column.Properties.Items = PickList;
    column.Properties.DropDownRows = 20;
}

bool TZentMappingsGrid::HandleKey(const QKeyEvent& key)
{
    return key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter && TZentDBGrid::HandleKey(key);
}

TfrmFieldMapping::TfrmFieldMapping(const TDataSet& source, const TDataSet& dest, const QString& prompt)
    : TMessageWindow(Localize("Field Mapping")), FSourceDataSet(source), FRowIDField(RowIDFieldOf(dest)),
      FFieldsByOrder(FieldsByOrder(source, dest)), FGrid(new TZentMappingsGrid(this))
{
    SetFrame(TFormFrame::Sizeable);
    auto* description = new TZentLabel(QString());
    // It may name any number of columns.
    description->setWordWrap(true);
    Content().addWidget(description);
    Content().addWidget(FGrid, 1);
    CreateButtons();

    FGrid->setMinimumHeight(8 * GetUxGuide().GetCommandButtonHeight());
    FGrid->PickList = PickListOf(source);
    FGrid->SetColumnAutoWidth(true);
    FGrid->SetSorting(false);
    FGrid->SetShowFilter(false);
    FGrid->SetShowNullValues(false);
    CreateMappings(dest);
    AutoMap();
    description->setText(
        NamesWithoutField() +
        (prompt.isEmpty() ? Localize("Please select the field mapping for the Paste operation:") : prompt));
    FDataSource.SetDataSet(&FFieldMappings);
    FGrid->SetDataSource(&FDataSource);
    FGrid->setFocus();
}

TfrmFieldMapping::~TfrmFieldMapping()
{
    // Before the rows that it shows.
    delete FGrid;
}

void TfrmFieldMapping::CreateButtons()
{
    auto* autoButton = new TZentButton(Localize("Auto"), mrNone, this);
    auto* clearButton = new TZentButton(Localize("Clear All"), mrNone, this);
    autoButton->OnClick = {this, [this](QObject*) { AutoMap(); }};
    clearButton->OnClick = {this, [this](QObject*) { SetSources([](const QString&) { return QString(); }); }};
    ButtonRow().insertWidget(0, autoButton);
    ButtonRow().insertWidget(1, clearButton);
    AddOkAndCancel();
}

void TfrmFieldMapping::CreateMappings(const TDataSet& dest)
{
    // Memos, because a name may have any length.
    FFieldMappings.GetFieldDefs().Add(SourceField, ftWideMemo);
    FFieldMappings.GetFieldDefs().Add(DestinationField, ftWideMemo);
    FFieldMappings.Open();
    FFieldMappings.FieldByName(SourceField).SetDisplayLabel(Localize("Source Field"));
    FFieldMappings.FieldByName(DestinationField).SetDisplayLabel(Localize("Destination Field"));
    for (const TField* field : dest.GetFields()) {
        if (IsMapped(*field))
            FFieldMappings.AppendRecord({QString(), field->GetFieldName()});
    }
    FFieldMappings.First();
    FFieldMappings.BeforeInsert = FFieldMappings.BeforeDelete = [](auto*) { throw EAbort(); };
}

void TfrmFieldMapping::ForEachRow(const std::function<void(TField&, const QString&)>& visit)
{
    FFieldMappings.CheckBrowseMode();
    const TBookmark focused = FFieldMappings.GetBookmark();
    const TControlsDisabled disabled(FFieldMappings);
    for (FFieldMappings.First(); !FFieldMappings.Eof(); FFieldMappings.Next())
        visit(FFieldMappings.FieldByName(SourceField), FFieldMappings.FieldByName(DestinationField).GetAsString());
    FFieldMappings.GotoBookmark(focused);
}

void TfrmFieldMapping::SetSources(const std::function<QString(const QString&)>& sourceOf)
{
    ForEachRow([&](TField& source, const QString& destName) {
        FFieldMappings.Edit();
        source.SetAsString(sourceOf(destName));
        FFieldMappings.Post();
    });
}

void TfrmFieldMapping::AutoMap()
{
    SetSources([this](const QString& destName) {
        if (const qsizetype index = FFieldsByOrder.indexOf(destName); index >= 0)
            return FSourceDataSet.GetFields()[index].GetFieldName();
        // Another row of the destination may have the same row id, and new rows get theirs without being asked.
        const TField* source = SameText(destName, FRowIDField) ? nullptr : FSourceDataSet.FindField(destName);
        return source && source->GetVisible() ? source->GetFieldName() : QString();
    });
}

QString TfrmFieldMapping::NamesWithoutField()
{
    QStringList mapped, dest, left;
    CollectResult(mapped, dest);
    for (const TField* field : FSourceDataSet.GetFields()) {
        const QString& name = field->GetFieldName();
        if (field->GetVisible() && !mapped.contains(name) && !SameText(name, FRowIDField))
            left.append(name);
    }
    return left.isEmpty() ? QString() : Localize("No field was found for: %s", left.join(", ")) + u'\n';
}

void TfrmFieldMapping::CollectResult(QStringList& sourceFields, QStringList& destFields)
{
    ForEachRow([&](TField& source, const QString& destName) {
        if (source.GetAsString().isEmpty())
            return;
        sourceFields.append(source.GetAsString());
        destFields.append(destName);
    });
}
