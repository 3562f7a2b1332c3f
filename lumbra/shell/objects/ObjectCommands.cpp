#include "lumbra/shell/objects/ObjectCommands.h"

#include "lumbra/schema/design/ApplyDesign.h"
#include "lumbra/schema/design/Editors.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/sqlite/ForeignKeys.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/clipboard/ClipObjects.h"
#include "lumbra/ui/objecteditor/dialogs/InputQuery.h"
#include "platform/rtl/Localize.h"

namespace {

/// Null for anything but a table, a view or a virtual table of that model.
const TMetadataBaseItem* AsObjectOf(QObject* item, const TDLSQLiteMetadata* metadata)
{
    const TMetadataBaseItem* object = GetSchemaObject(item);
    return object == item && GetOwningMetadata(item) == metadata ? object : nullptr;
}

/// Those that the model lacks are left out.
TObjectArray FindObjects(const TDLSQLiteMetadata& metadata, const QStringList& names)
{
    TObjectArray objects;
    for (const QString& name : names) {
        if (TMetadataBaseItem* object = metadata.FindObject(name))
            objects.append(object);
    }
    return objects;
}

QString DescribeCascade(TDLSQLiteDatabase& database, const QList<TNamedObject>& objects)
{
    QList<TQualifiedName> names;
    for (const TNamedObject& object : objects)
        names.append(SplitObjectName(object.Name));
    return DescribeCascade(database, names);
}

QString DeleteQuestion(const QList<TNamedObject>& objects)
{
    if (objects.size() > 1)
        return Localize("Delete selected objects?");
    const TNamedObject& object = objects.front();
    return Localize(object.Kind == TNamedObject::TKind::View ? "Delete View %s?" : "Delete Table %s?", object.Name);
}

} // namespace

TObjectCommands::TObjectCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    AnswerWithDatabase("acRenameTable", &TObjectCommands::RenameTable);
    AnswerWithDatabase("acReindexTable", &TObjectCommands::ReindexTables);
    AnswerWithDatabase("acEmptyTable", &TObjectCommands::EmptyTables);
    AnswerWithDatabase("acDeleteItem", &TObjectCommands::DeleteObjects);
    AnswerWithDatabase("acDeleteItem_Menu", &TObjectCommands::DeleteObjects);
    Answer("acCopyItem", [this] { CopyToClipboard(); });
    if (TryGetService<IObjectCopier>())
        AnswerWithDatabase("acPasteItem", &TObjectCommands::PasteFromClipboard);
}

QList<TNamedObject> TObjectCommands::SelectedObjects() const
{
    QList<TNamedObject> objects;
    for (QObject* item : FMain.GetSelection() ? FMain.GetSelection()->Objects() : TObjectArray()) {
        if (const TMetadataBaseItem* object = AsObjectOf(item, FMain.GetCurrentMetadata()))
            objects.append(TNamedObject(*object));
    }
    return objects;
}

QList<TNamedObject> TObjectCommands::SelectedTables() const
{
    QList<TNamedObject> tables = SelectedObjects();
    tables.removeIf([](const TNamedObject& object) { return object.Kind != TNamedObject::TKind::Table; });
    return tables;
}

void TObjectCommands::RenameTable(TDLSQLiteMetadata& metadata)
{
    const TMetadataBaseItem* object = AsObjectOf(FMain.GetCurrentObject(), &metadata);
    if (!object || qobject_cast<const TSQLiteViewInfo*>(object))
        return;
    const TQualifiedName table = SplitObjectName(object->GetName());
    QString answer;
    InputQuery(Localize("Rename Table") + u' ' + object->GetName(), Localize("New name") + ": ", table.Name, answer);
    const QString newName = UnquoteIdentifier(answer);
    if (answer == table.Name || newName == table.Name || !ConfirmEditedRows(*FMain.GetViewModels(), {&metadata}))
        return;
    // While the questions stood, another program may have changed the table or dropped it.
    metadata.GetDatabase()->CheckChanges();
    object = metadata.FindObject(QuoteName(table));
    if (!object)
        throw EDesignOutdated(table);
    // As a design, which notices the views, triggers and foreign keys that SQLite would leave with the old name.
    metadata.Update([&] { ApplyDesignChange(*metadata.GetDatabase(), PlanRename(*object, newName)); });
    metadata.GetDatabase()->CheckChanges();
    if (TMetadataBaseItem* renamed = metadata.FindObject(QuoteName(table.Schema, newName)))
        FMain.GetMetadataList()->SetCurrentItem(renamed);
}

void TObjectCommands::ReindexTables(TDLSQLiteMetadata& metadata)
{
    const QList<TNamedObject> tables = SelectedTables();
    if (tables.isEmpty())
        return;
    TDLSQLiteDatabase& database = *metadata.GetDatabase();
    RunBreathing(database, [&] {
        // Without its schema, a table called "binary" or "nocase" would be taken for the collation.
        for (const TNamedObject& table : tables)
            database.Execute("reindex " + QuoteName(SplitObjectName(table.Name)));
    });
    ShowMessageDlg(Localize("Reindex completed OK"), mtInformation);
}

void TObjectCommands::EmptyTables(TDLSQLiteMetadata& metadata)
{
    const QList<TNamedObject> tables = SelectedTables();
    if (tables.isEmpty())
        return;
    TDLSQLiteDatabase& database = *metadata.GetDatabase();
    const QString question = tables.size() > 1 ? Localize("Delete all records in selected tables?")
                                               : Localize("Delete all records in table %s?", tables[0].Name);
    if (!ConfirmLoss(question + DescribeCascade(database, tables)) ||
        !ConfirmEditedRows(*FMain.GetViewModels(), {&metadata}))
        return;
    RunBreathing(database, [&] {
        for (const TNamedObject& table : tables)
            database.Execute("delete from " + database.QuoteTableName(table.Name));
    });
}

void TObjectCommands::DeleteObjects(TDLSQLiteMetadata& metadata)
{
    const QList<TNamedObject> objects = SelectedObjects();
    if (!objects.isEmpty() &&
        ConfirmLoss(DeleteQuestion(objects) + DescribeCascade(*metadata.GetDatabase(), objects)) &&
        ConfirmEditedRows(*FMain.GetViewModels(), {&metadata}))
        RunBreathing(*metadata.GetDatabase(), [&] { DropObjects(*metadata.GetDatabase(), objects); });
}

void TObjectCommands::CopyToClipboard() const
{
    TClipObjects payload;
    const TDLSQLiteMetadata* source = nullptr;
    for (QObject* item : FMain.GetSelection() ? FMain.GetSelection()->Objects() : TObjectArray()) {
        if (!qobject_cast<TMetadataBaseItem*>(item))
            continue;
        if (source && source != GetOwningMetadata(item))
            return;
        source = GetOwningMetadata(item);
        if (const TMetadataBaseItem* object = AsObjectOf(item, source))
            payload.Items.Add(object->GetName());
    }
    if (payload.Items.IsEmpty())
        return;
    payload.DatabaseAlias = source->GetAliasName();
    CopyComponentToClipboard(ObjectClipboardFormat, payload);
}

void TObjectCommands::PasteFromClipboard(TDLSQLiteMetadata& target)
{
    const std::unique_ptr<TClipObjects> payload = PasteComponentFromClipboard(ObjectClipboardFormat);
    TDLSQLiteMetadata* source = payload ? FMain.GetMetadataList()->FindAlias(payload->DatabaseAlias) : nullptr;
    if (source)
        ConfirmAndCopyObjects(FindObjects(*source, payload->Items.Lines()), *source, target, *FMain.GetViewModels());
}

void ConfirmAndCopyObjects(const TObjectArray& objects, TDLSQLiteMetadata& source, TDLSQLiteMetadata& target,
                           const TViewModelList& tabs)
{
    QStringList names;
    for (QObject* item : objects) {
        if (const TMetadataBaseItem* object = AsObjectOf(item, &source))
            names.append(object->GetName());
    }
    if (names.isEmpty() ||
        ShowMessageDlg(Localize("Copy selected objects from %s to %s?", QuoteIdentifier(source.GetAliasName()),
                                QuoteIdentifier(target.GetAliasName())),
                       mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    PostTypedRows(tabs, {&source});
    // The source counts the rows first, which takes long too.
    RunBreathing(*source.GetDatabase(), [&] {
        RunBreathing(*target.GetDatabase(),
                     [&] { GetService<IObjectCopier>()->CopyObjects(FindObjects(source, names), source, target); });
    });
}
