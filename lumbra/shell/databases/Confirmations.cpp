#include "lumbra/shell/databases/Confirmations.h"

#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/shell/sql/DotCommands.h"
#include "lumbra/sql/Tokenizer.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

bool AltersOrDrops(QStringView statement)
{
    const auto first = TTokenScanner(statement).Next();
    return first && (SameText(first->Text, u"ALTER") || SameText(first->Text, u"DROP"));
}

bool OnlySelects(QStringView statement)
{
    return TDLSQLiteDatabase::IsSelectSQL(statement.toString());
}

/// It has objects and no file.
bool IsOnlyInMemory(TDLSQLiteDatabase& database, const TOpenSchema& schema)
{
    return schema.FileName.isEmpty() && !SameText(schema.Name, TempSchemaName) &&
           database.ReadRow("select 1 from " + QuoteName(schema.Name, "sqlite_master"), {});
}

bool ConfirmEmptying(const QStringList& names)
{
    return names.isEmpty() ||
           ConfirmLoss(Localize("The in-memory data of %s will be lost. Continue?", names.join(", ")), mtWarning);
}

bool ConfirmEmptying(const TDatabases& databases)
{
    QStringList aliases;
    for (const TDLSQLiteMetadata* metadata : databases) {
        if (HoldsDataInMemory(*metadata))
            aliases.append(metadata->GetAliasName());
    }
    return ConfirmEmptying(aliases);
}

/// False when its user goes on with the row.
bool DropRefused(TDataSet& dataSet, const QString& refusal)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(&dataSet);
    const QString table = rows ? SplitQualifiedName(rows->GetTableInfoRecs().value(0).TableName).Name : QString();
    const bool isNew = dataSet.GetState() == dsInsert;
    const QString what = isNew ? Localize("The record that was typed into %s can't be stored:", table)
                               : Localize("The changes to a record of %s can't be stored:", table);
    const QString question = isNew ? Localize("Drop it?") : Localize("Drop them?");
    const QString drop = isNew ? Localize("Drop the record") : Localize("Drop the changes");
    if (GetOptionDialog()->GetOption(Localize("Pending changes"), what + u'\n' + refusal + "\n\n" + question,
                                     {Localize("Keep editing"), drop}, 0, 0) == 0)
        return false;
    dataSet.Cancel();
    return true;
}

/// False while the row is neither stored nor dropped. One that is refused would be refused again and again.
bool StoreOrDrop(TDataSet& dataSet)
{
    QString refusal;
    try {
        dataSet.CheckBrowseMode();
        return true;
    } catch (const EAbort&) {
        throw;
    } catch (const Exception& failure) {
        // The statement behind the first paragraph says nothing to who has typed a row.
        refusal = failure.Message().section(CrLf + CrLf, 0, 0);
    }
    return DropRefused(dataSet, refusal);
}

} // namespace

TKeepOrDrop AskKeepOrDrop(const QString& caption, const QString& prompt, const QString& keep, const QString& drop)
{
    return TKeepOrDrop(GetOptionDialog()->GetOption(caption, prompt, {keep, drop, Localize("Cancel")},
                                                    int(TKeepOrDrop::Keep), int(TKeepOrDrop::Cancel)));
}

TDatabases AllOf(const TMetadataList& databases)
{
    return {databases.begin(), databases.end()};
}

bool ConfirmPendingEdits(const QList<TDataSet*>& dataSets)
{
    QList<TDataSet*> edited = dataSets;
    edited.removeIf(std::not_fn(HasTypedChanges));
    if (edited.isEmpty())
        return true;
    const TKeepOrDrop answer = AskKeepOrDrop(Localize("Pending changes"), Localize("Apply pending changes?"),
                                             Localize("Apply"), Localize("Do not apply"));
    for (TDataSet* dataSet : edited) {
        if (answer == TKeepOrDrop::Keep && dataSet->IsEditing() && !StoreOrDrop(*dataSet))
            return false;
        // Left alone, the edit would be posted when the dataset closes.
        if (answer == TKeepOrDrop::Drop)
            dataSet->Cancel();
    }
    return answer != TKeepOrDrop::Cancel;
}

bool ConfirmLeavingTable(const TViewModelList& tabs)
{
    const auto canLeave = [](const TViewModel* tab) {
        const auto* data = qobject_cast<const TLumbraDataViewModel*>(tab);
        return !data || !HasTypedChanges(&data->Rows()) || StoreOrDrop(data->Rows());
    };
    return std::ranges::all_of(tabs, canLeave);
}

bool ConfirmEditedRows(const TViewModelList& tabs, const TDatabases& databases)
{
    return ConfirmPendingEdits(RowsOnShow(tabs, databases));
}

bool ConfirmScript(QStringView script, const TViewModelList& tabs, TDLSQLiteMetadata& database)
{
    const QList<TDataSet*> rows = RowsOnShow(tabs, {&database});
    // First, because a dump takes its time to split.
    if (std::ranges::none_of(rows, &TDataSet::IsEditing))
        return true;
    const QList<QStringView> entries = SplitScript(script);
    if (std::ranges::any_of(entries, AltersOrDrops))
        return ConfirmPendingEdits(rows);
    const bool mustRollBack = database.GetDatabase()->IsTransactionOutdated();
    try {
        PostTypedRows(tabs, {&database});
    } catch (const Exception&) {
        // A row that is still incomplete stays open, and its user may look something up for it.
        if (!mustRollBack && !std::ranges::all_of(entries, OnlySelects))
            throw;
    }
    return true;
}

bool ConfirmTransactions(const TDatabases& databases)
{
    TDatabases open = databases;
    open.removeIf([](const TDLSQLiteMetadata* metadata) { return !metadata->GetDatabase()->GetInTransaction(); });
    if (open.isEmpty())
        return true;
    const TKeepOrDrop answer =
        AskKeepOrDrop(Localize("Active transaction"), Localize("Commit or rollback active transactions?"),
                      Localize("Commit"), Localize("Rollback"));
    for (const TDLSQLiteMetadata* metadata : open) {
        if (answer == TKeepOrDrop::Keep)
            metadata->GetDatabase()->Commit();
        if (answer == TKeepOrDrop::Drop)
            metadata->GetDatabase()->Rollback();
    }
    return answer != TKeepOrDrop::Cancel;
}

bool ConfirmDisconnect(const TViewModelList& tabs, const TDatabases& databases)
{
    for (const TDLSQLiteMetadata* metadata : databases) {
        if (metadata->GetDatabase()->IsBusy())
            metadata->GetDatabase()->CheckReady();
    }
    return ConfirmEmptying(databases) && ConfirmEditedRows(tabs, databases) && ConfirmTransactions(databases);
}

bool ConfirmDetach(TDLSQLiteDatabase& database, const QString& schemaName)
{
    QStringList lost;
    for (const TOpenSchema& schema : QList(database.GetDatabases())) {
        if (SameText(schema.Name, schemaName) && IsOnlyInMemory(database, schema))
            lost.append(schemaName);
    }
    return ConfirmEmptying(lost);
}

void DropUnfinishedWork(const TViewModelList& tabs, const TDatabases& databases)
{
    // Left alone, an edited row would be posted when its dataset closes.
    for (TDataSet* dataSet : RowsOnShow(tabs, databases))
        Guard([&] { dataSet->Cancel(); });
    for (const TDLSQLiteMetadata* metadata : databases) {
        if (metadata->GetDatabase()->GetInTransaction())
            Guard([&] { metadata->GetDatabase()->Rollback(); });
    }
}

bool HoldsDataInMemory(const TDLSQLiteMetadata& metadata)
{
    TDLSQLiteDatabase& database = *metadata.GetDatabase();
    return std::ranges::any_of(QList(database.GetDatabases()),
                               [&](const TOpenSchema& schema) { return IsOnlyInMemory(database, schema); });
}
