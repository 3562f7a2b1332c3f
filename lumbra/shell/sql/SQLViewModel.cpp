#include "lumbra/shell/sql/SQLViewModel.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/sql/ScriptRun.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sqlite/DatabaseExt.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/forms/OpenDialog.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <QScopedValueRollback>

TLumbraSQLViewModel::TLumbraSQLViewModel(ILumbraBaseSettings& settings, IKeyValueSettings& storedValues,
                                         const IMainWindow& window)
    : TRowsViewModel(std::make_unique<TDLQuery>(), settings, window), FSettings(settings), FStoredValues(storedValues)
{
    UpdateFileNameCaption();
}

TLumbraSQLViewModel::~TLumbraSQLViewModel()
{
    AnnounceDestruction();
}

void TLumbraSQLViewModel::SetSQL(const QString& value)
{
    if (!ChangeProperty(FSQL, value, "SQL"))
        return;
    SetSaved(GetFileName().isEmpty() && IsBlank());
    if (GetSelectedSQL().isEmpty())
        SetSelectedSQL(FSQL);
}

void TLumbraSQLViewModel::SetMetadata(TDLSQLiteMetadata* value)
{
    FMetadataEnd.Watch(value, [this] { SetMetadata(nullptr); });
    if (ChangeProperty(FMetadata, value, "Metadata"))
        ClearStatus();
}

void TLumbraSQLViewModel::SetSelected(bool value)
{
    if (value != GetSelected())
        ClearStatus();
    TRowsViewModel::SetSelected(value);
}

QString TLumbraSQLViewModel::GetCurrentSQLStatement()
{
    QString sql;
    OnGetCurrentSQLStatement(this, sql);
    return sql;
}

void TLumbraSQLViewModel::FormatSQL()
{
    const QString formatted = ::FormatSQL(FSQL);
    if (OnReplaceSQL)
        OnReplaceSQL(this, formatted);
    else
        SetSQL(formatted);
}

void TLumbraSQLViewModel::QueryAborted(QObject*)
{
    if (FRun)
        FRun->Abort();
}

/// The script is a copy, because the run refers to stretches of it while the window breathes.
void TLumbraSQLViewModel::ExecuteScript(const QString script)
{
    Assert(!FRun, "The tab is running a script already");
    // A new result would store an edited row unasked, and only after the script's DELETE or ROLLBACK.
    bool confirmed = ConfirmPendingEdits({&Rows()});
    if (confirmed && FMetadata)
        OnConfirmRun(script, *FMetadata, confirmed);
    if (!confirmed)
        return;
    OnQueryStarted(this);
    const auto stopped = qScopeGuard([this] { Guard([this] { OnQueryStopped(this); }); });
    if (script.isEmpty() || !FMetadata)
        return;

    TDLSQLiteMetadata& metadata = *FMetadata;
    metadata.BeginUpdate();
    const auto endUpdate = qScopeGuard([&] { Guard([&] { metadata.EndUpdate(); }); });

    ClearStatus();
    SetQueryStatus(Localize("Executing query..."));
    TScriptRun run(*metadata.GetDatabase(), FParamCache,
                   {std::bind_front(&TLumbraSQLViewModel::OpenResult, this), [this] { OnQueryProgress(this); }});
    const QScopedValueRollback running(FRun, &run);
    const auto showStatus = qScopeGuard([&] { Guard([&] { ShowRunStatus(run); }); });
    run.Execute(script);
}

void TLumbraSQLViewModel::OpenResult(const QString& sql, const TParams& params)
{
    TDLQuery& query = *GetDataSet();
    query.Close();
    query.SetDatabase(FMetadata->GetDatabase());
    query.SetFiltered(false);
    query.SetFilter({});
    query.SetKeepOrderClause(false);
    query.SetSQLText(sql);
    query.SetParams(params);
    RebuildDataSetFields(query, {}, GetRecordNumbers());
    // Either way the rest of the script must not go by a result that isn't there.
    if (query.GetAborted() || query.GetDamaged())
        FRun->Abort();
    MarkLoaded();
}

void TLumbraSQLViewModel::ShowRunStatus(const TScriptRun& run)
{
    const qint64 rows = run.GetRowsAffected();
    SetQueryStatus(Localize(run.GetAborted() ? "Query aborted after " : "Query executed in ") +
                   Format("%d ms", run.GetMilliseconds()));
    SetRowsAffectedStatus(
        Localize(rows == 1 ? "%d row affected, %d total" : "%d rows affected, %d total", rows, run.GetTotalChanges()));
}

void TLumbraSQLViewModel::ClearStatus()
{
    SetQueryStatus({});
    SetRecordNumberStatus({});
    SetRowsAffectedStatus({});
}

bool TLumbraSQLViewModel::CanReload() const
{
    // A query that the user has stopped would start again, and this time without a button to stop it. One that has
    // met damage would meet it again.
    const TDLQuery& query = *GetDataSet();
    return !FRun && query.GetActive() && !query.GetRunsOnce() && !query.GetAborted() && !query.GetDamaged();
}

/// Keeps the columns that the user has chosen, if any.
void TLumbraSQLViewModel::LoadWithColumnLayout()
{
    TDLQuery& query = *GetDataSet();
    QStringList shown;
    for (const TField* field : query.GetFields()) {
        if (field->GetVisible() && field->GetFieldName() != RowIndexFieldName)
            shown.append(field->GetFieldName());
    }
    QStringList all;
    for (const auto& def : query.GetFieldDefs()) {
        if (!def->Attributes.testFlag(faHiddenCol))
            all.append(def->Name);
    }
    if (shown == all)
        shown.clear();
    else if (GetShowRecordNumbers())
        shown.prepend(RowIndexFieldName);
    RebuildDataSetFields(query, shown, GetRecordNumbers());
}

void TLumbraSQLViewModel::RefreshFailed()
{
    // Mostly the user has just dropped the table, and needs no message about that.
    TLogging::LogFailure("TLumbraSQLViewModel.RefreshResults", std::current_exception());
}

QString TLumbraSQLViewModel::GetSourceSchema() const
{
    return GetDataSet()->GetTableInfoRecs().value(0).DatabaseName;
}

void TLumbraSQLViewModel::SetSaved(bool value)
{
    if (ChangeProperty(FSaved, value, "Saved"))
        UpdateFileNameCaption();
}

void TLumbraSQLViewModel::Open(const QString& fileName)
{
    const auto chosen = fileName.isEmpty() ? ShowSQLFileDialog(FStoredValues, TFileDialogMode::Open) : fileName;
    if (!chosen)
        return;
    SetSQL(FFile.Load(*chosen));
    FileChanged();
}

bool TLumbraSQLViewModel::SaveAs(const QString& fileName)
{
    const auto chosen =
        fileName.isEmpty() ? ShowSQLFileDialog(FStoredValues, TFileDialogMode::Save, GetFileName()) : fileName;
    // The dialog refuses such a file, but a script may have come from one.
    if (chosen && FileInUseHook()(*chosen))
        throw Exception(Localize("File %s belongs to an open database.", *chosen));
    if (chosen && ConfirmOverwrite(*chosen)) {
        FFile.Save(FSQL, *chosen);
        FileChanged();
        return true;
    }
    // An untitled text counts as saved in the program's own file, which is not what the caller has asked for.
    return FSaved && !GetFileName().isEmpty();
}

bool TLumbraSQLViewModel::IsFileTaken() const
{
    return FileInUseHook()(GetFileName()) || FFile.HasChanged(GetFileName());
}

bool TLumbraSQLViewModel::ConfirmOverwrite(const QString& fileName) const
{
    return (!FFile.HasChanged(fileName) ||
            ConfirmLoss(
                Localize("%s has been changed by another program since it was opened here. Saving replaces what "
                         "it holds now. Save anyway?",
                         fileName),
                mtWarning)) &&
           (!FFile.WouldDamage(fileName) ||
            ConfirmLoss(
                Localize("%s does not look like an SQL script. Saving replaces all that it holds for good. Save "
                         "anyway?",
                         fileName),
                mtWarning));
}

void TLumbraSQLViewModel::SaveUntitled()
{
    FFile.SaveUntitled(FSQL);
    if (GetFileName().isEmpty())
        SetSaved(true);
}

void TLumbraSQLViewModel::SaveUnasked(bool mayReplaceFile)
{
    if (GetFileName().isEmpty())
        return SaveUntitled();
    if (FSaved)
        return;
    const auto save = [this] { return !FFile.WouldDamage(GetFileName()) && !IsFileTaken() && Save(); };
    if (mayReplaceFile && GuardOr(false, save))
        return;
    FFile.SaveUntitled(FSQL);
    SetSaved(true);
}

bool TLumbraSQLViewModel::CanClose()
{
    if (GetFileName().isEmpty() ? !IsBlank() : !FSaved) {
        const TModalResult answer = ShowMessageDlg(Localize("Save SQL script?"), mtWarning, mbYes | mbNo | mbCancel);
        if (answer != mrNo)
            return answer == mrYes && Save();
    }
    FFile.DeleteUntitledFile();
    return true;
}

void TLumbraSQLViewModel::DropFile(QObject*, const QString& FileName)
{
    if (CanClose())
        Open(FileName);
}

void TLumbraSQLViewModel::FileChanged()
{
    AddToRecentList(GetFileName(), *FSettings.GetRecentSQLScripts());
    NotifyPropertyChanged("FileName");
    NotifyPropertyChanged("Encoding");
    SetSaved(true);
    UpdateFileNameCaption();
}

void TLumbraSQLViewModel::UpdateFileNameCaption()
{
    const QString mark = FSaved ? "" : "*";
    const QString& fileName = GetFileName();
    SetFileNameCaption(mark + (fileName.isEmpty() ? Localize("<Untitled>") : QFileInfo(fileName).fileName()));
    SetFileNameHint(fileName.isEmpty() ? QString() : mark + fileName);
    SetTitle(GetFileNameCaption());
}

std::optional<QString> ShowSQLFileDialog(IKeyValueSettings& storedValues, TFileDialogMode mode, const QString& fileName)
{
    return ShowFileDialog({Localize("SQL files"), "*.sql", "LastSQLScriptFolder"}, storedValues, mode, fileName);
}
