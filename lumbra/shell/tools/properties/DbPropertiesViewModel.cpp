#include "lumbra/shell/tools/properties/DbPropertiesViewModel.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/tools/ObjectRows.h"
#include "lumbra/shell/tools/backup/BackupDialog.h"
#include "lumbra/shell/tools/repair/RepairDialog.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/ui/forms/MemoMessage.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/forms/Prompts.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/ui/WindowMessages.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>
#include <utility>

namespace {

using TSelf = TLumbraDbPropertiesViewModel;

constexpr std::chrono::milliseconds RetryDelay(100);
constexpr std::chrono::seconds LockRetryDelay(1);

/// A closed connection knows no schemas, and is listed as its main file.
QList<TOpenSchema> SchemasOf(const TDLSQLiteDatabase& database)
{
    return database.GetConnected() ? database.GetDatabases()
                                   : QList<TOpenSchema>{{MainSchemaName, database.GetFileName()}};
}

bool MayChangeLists(const QString& sql)
{
    const TSQLCommand command = TSQLiteParser(sql).GetMainSQLCommand();
    if (command == scInsert || command == scUpdate || command == scDelete)
        return false;
    return std::ranges::any_of(std::array{u"icu_load_collation", u"attach", u"detach"},
                               [&](QStringView word) { return sql.contains(word, Qt::CaseInsensitive); });
}

/// SQLite stores 0, without a word, for a text that is no number and for a number that is too large.
QString CheckedNumber(const QString& pragma, const QString& typed)
{
    static const QStringList wide{"journal_size_limit", "max_page_count", "mmap_size", "soft_heap_limit"};
    const QString text = typed.trimmed();
    bool valid = false;
    const qint64 number = text.toLongLong(&valid, text.startsWith(u"0x", Qt::CaseInsensitive) ? 16 : 10);
    if (!valid || !(wide.contains(pragma) || std::in_range<qint32>(number)))
        throw EConvertError(Localize("\"%s\" is not a valid value for %s.", typed, pragma));
    return QString::number(number);
}

} // namespace

TLumbraDbPropertiesViewModel::TLumbraDbPropertiesViewModel(IKeyValueSettings& settings) : FSettings(settings)
{
    SetTitle(Localize("Database"));
    for (TDLObjectDataSet* dataSet : {&FDbDataSet, &FDbProperties.DataSet, &FLibProperties.DataSet})
        dataSet->SetReadOnly(true);
    FDbDataSet.AfterScroll = {this, [this](auto*) { SchemaSelected(); }};
    RefreshDatabases(TAskedBy::Program);
}

void TLumbraDbPropertiesViewModel::SetMetadata(TDLSQLiteMetadata* value)
{
    FMetadataEnd.Watch(value, [this] { SetMetadata(nullptr); });
    if (!ChangeProperty(FMetadata, value, "Metadata"))
        return;
    // What was edited for one database must never be applied to the next.
    SetModified(false);
    FSchema.reset();
    QueueRefreshDatabases();
}

void TLumbraDbPropertiesViewModel::MetadataChange(QObject* Sender)
{
    if (Sender == FMetadata && SchemaHasChanged())
        QueueRefreshDatabases();
}

void TLumbraDbPropertiesViewModel::AfterExecuteSQL(QObject*, const QString& SQL)
{
    if (SchemaHasChanged() && MayChangeLists(SQL))
        QueueRefreshDatabases();
}

void TLumbraDbPropertiesViewModel::QueueRefreshDatabases()
{
    FAsync->DoLater({this, &TSelf::RefreshDatabasesWhenFree}, toIfNotQueued);
}

bool TLumbraDbPropertiesViewModel::IsFree() const
{
    return !IsInsideCommand() && !(Database() && Database()->IsBusy());
}

void TLumbraDbPropertiesViewModel::RefreshDatabasesWhenFree()
{
    if (IsFree())
        RefreshDatabases(TAskedBy::Program);
    else
        FAsync->DoAfter({this, &TSelf::RefreshDatabasesWhenFree}, RetryDelay, toIfNotQueued);
}

void TLumbraDbPropertiesViewModel::CompleteLater()
{
    FAsync->DoAfter({this, &TSelf::TryToComplete}, LockRetryDelay, toIfNotQueued);
}

void TLumbraDbPropertiesViewModel::TryToComplete()
{
    if (!Database())
        return;
    // Not before it helps: a rebuild moves the lists, and drops what the user has edited in them.
    if (!IsFree() || GetModified())
        return CompleteLater();
    TPropertyReader trial(*Database(), TAskedBy::Program);
    for (const TOpenSchema& schema : SchemasOf(*Database()))
        trial.ReadDbItem(schema);
    trial.HasPostponed() ? CompleteLater() : RefreshDatabases(TAskedBy::Program);
}

void TLumbraDbPropertiesViewModel::RefreshDatabases(TAskedBy askedBy)
{
    GetProgress().DoProgress(Localize("Refresh database properties"), 0, 0);
    TDLSQLiteDatabase* database = Database();
    SetCanBackup(database != nullptr);
    SetCanRepair(database && !IsMemoryDatabase(database->GetFileName()));

    std::optional<TPropertyReader> reader;
    const std::optional<QString> selected = std::exchange(FSchema, std::nullopt);
    FDbDataSet.Close();
    FDbItems.Clear();
    if (database) {
        reader.emplace(*database, askedBy);
        FSchemaVersion = database->GetSchemaVersion();
        for (const TOpenSchema& schema : SchemasOf(*database))
            FDbItems.Add(reader->ReadDbItem(schema));
    }
    ShowObjectRows(FDbDataSet, FDbItems);
    if (selected)
        FDbDataSet.Locate("Database", *selected);
    FillPragmas(reader ? &*reader : nullptr);
    GetProgress().DoProgress(Localize("Finished refreshing database properties"), 0, 0);
}

void TLumbraDbPropertiesViewModel::SchemaSelected()
{
    const auto* selected = static_cast<const DbProperties::TDbItem*>(FDbDataSet.GetCurrent());
    if (!FSchema || !selected || selected->Database == *FSchema)
        return;
    SetModified(false);
    FAsync->DoLater({this, &TSelf::RefreshPragmas}, toIfNotQueued);
}

void TLumbraDbPropertiesViewModel::RefreshPragmas()
{
    if (!Database())
        return FillPragmas(nullptr);
    TPropertyReader reader(*Database(), TAskedBy::User);
    FillPragmas(&reader);
}

void TLumbraDbPropertiesViewModel::FillPragmas(TPropertyReader* reader)
{
    const auto* selected = static_cast<const DbProperties::TDbItem*>(FDbDataSet.GetCurrent());
    FSchema = selected ? selected->Database : QString();
    const int pragmaCount = reader && Database()->GetConnected() ? Database()->GetPragmaCount() : 0;
    for (const auto& [list, category] :
         {std::pair(&FDbProperties, pcDatabase), std::pair(&FLibProperties, pcLibrary)}) {
        const qint64 recNo = list->DataSet.GetActive() ? list->DataSet.GetRecNo() : 0;
        list->DataSet.Close();
        list->Items.Clear();
        for (int index = 0; index < pragmaCount; ++index) {
            if (Database()->GetPragma(index)->GetPragmaCategory() == category)
                list->Items.Add(reader->ReadPragma(index, *FSchema));
        }
        ShowObjectRows(list->DataSet, list->Items);
        if (recNo > 0 && recNo <= list->Items.Count())
            list->DataSet.SetRecNo(recNo);
    }
    SetModified(false);
    if (reader && reader->HasPostponed())
        CompleteLater();
}

void TLumbraDbPropertiesViewModel::EditPragma(TPragmaList& list)
{
    const QPointer property = static_cast<TPragmaProperty*>(list.DataSet.GetCurrent());
    if (!property || !Database() || Database()->GetStatus() != dsConnected)
        return;
    const QString name = property->GetName();
    const TSQLitePragmaOption& pragma = *Database()->GetPragmaByName(name);
    if (!pragma.GetFlags().testFlag(pfWrite))
        return;
    const bool holdsNumber = pragma.GetPragmaType() == ptInteger;
    const std::optional<QString> value =
        GenericTextInput(Localize("Modify ") + name, name + u':', pragma.GetValues(), property->GetValue());
    if (!value || !property || *value == property->GetValue())
        return;
    property->SetValue(holdsNumber ? CheckedNumber(name, *value) : *value);
    property->SetModified(true);
    SetModified(true);
}

void TLumbraDbPropertiesViewModel::Apply(QObject*)
{
    if (!GetModified() || !Database())
        return;
    for (const TPragmaList* list : {&FDbProperties, &FLibProperties}) {
        for (const TPragmaProperty* property : list->Items) {
            if (property->GetModified())
                Database()->GetPragmaByName(property->GetName())->SetValue(FSchema.value(), property->GetValue());
        }
    }
    RefreshPragmas();
}

void TLumbraDbPropertiesViewModel::Cancel(QObject*)
{
    RefreshPragmas();
}

void TLumbraDbPropertiesViewModel::Refresh(QObject*)
{
    if (FMetadata)
        OnConnect(*FMetadata);
    if (Database() && Database()->GetConnected())
        FMetadata->Refresh();
    RefreshDatabases(TAskedBy::User);
}

bool TLumbraDbPropertiesViewModel::RunTool(const std::function<void(TDLSQLiteDatabase&)>& tool)
{
    TDLSQLiteDatabase* database = Database();
    if (!database)
        return false;
    const auto refresh = qScopeGuard([&] {
        if (database->GetConnected())
            Guard([this] { FMetadata->Refresh(); });
    });
    RunBreathing(*database, [&] { tool(*database); });
    return true;
}

void TLumbraDbPropertiesViewModel::IntegrityCheck(QObject*)
{
    QString result;
    if (!RunTool([&](TDLSQLiteDatabase& database) { result = database.IntegrityCheck().trimmed(); }))
        return;
    if (SameText(result, "ok"))
        ShowMessageDlg(Localize("Integrity check result") + ": " + result, mtInformation);
    else
        ShowMemoMessage(GetTitle(), Localize("Integrity check result") + u':', result);
}

void TLumbraDbPropertiesViewModel::Vacuum(QObject*)
{
    if (RunTool([](TDLSQLiteDatabase& database) { database.Execute("VACUUM"); }))
        ShowMessageDlg(Localize("Vacuum completed OK"), mtInformation);
}

void TLumbraDbPropertiesViewModel::Reindex(QObject*)
{
    if (RunTool([](TDLSQLiteDatabase& database) { database.Execute("REINDEX"); }))
        ShowMessageDlg(Localize("Reindex completed OK"), mtInformation);
}

void TLumbraDbPropertiesViewModel::Backup(QObject*)
{
    if (!Database())
        return;
    OnPostRows(*FMetadata);
    const QString folderKey = "LastDatabaseFolder";
    TfrmBackupDatabase dialog(*Database());
    dialog.OpenDialog().SetDefaultExt(".db3");
    dialog.OpenDialog().SetFilter(BuildDatabaseFileFilter());
    dialog.OpenDialog().SetInitialDir(FSettings.GetValues(folderKey));
    dialog.OpenDialog().SetTitle(Localize("Enter the filename for the backup database"));
    dialog.ShowModal();
    if (const QFileInfo file(dialog.GetFileName()); file.exists())
        FSettings.SetValues(folderKey, file.absolutePath());
}

void TLumbraDbPropertiesViewModel::Repair(QObject*)
{
    if (!Database() || IsMemoryDatabase(Database()->GetFileName()))
        return;
    TfrmRepair dialog(*Database());
    dialog.BeforeRepair = BeforeRepair;
    dialog.AfterRepair = AfterRepair;
    dialog.IsFileInUse = IsFileInUse;
    dialog.ShowModal();
    QueueRefreshDatabases();
}
