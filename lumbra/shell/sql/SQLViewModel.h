#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "lumbra/shell/common/FileDialog.h"
#include "lumbra/shell/sql/ScriptFile.h"
#include "lumbra/sqlite/dataset/Query.h"

class IKeyValueSettings;
class ILumbraBaseSettings;
class TScriptRun;

/// Sender, and the statement at the caret, which the handler fills in.
using TGetSQLEvent = TMethodOf<QObject*, QString&>;
using TSQLTextEvent = TMethodOf<QObject*, const QString&>;

/// One SQL tab: a script with its file, the runs of that script, and the rows of its last query, which are
/// loaded anew when the database changes. The main view model owns it. A statement that fails ends the run and
/// raises; those before it stay executed. Main thread only.
class TLumbraSQLViewModel : public TRowsViewModel {
    Q_OBJECT
    Q_PROPERTY(QString SQL READ GetSQL WRITE SetSQL)
    PUBLISHED(QString, SelectedSQL)
    PUBLISHED(QString, CurrentSQLLine)
    Q_PROPERTY(TDLSQLiteMetadata* Metadata READ GetMetadata WRITE SetMetadata)
    Q_PROPERTY(TDLQuery* DataSet READ GetDataSet)
    Q_PROPERTY(QString FileName READ GetFileName)
    PUBLISHED(QString, FileNameCaption)
    PUBLISHED(QString, FileNameHint)
    Q_PROPERTY(bool Saved READ GetSaved WRITE SetSaved)
    PUBLISHED(QString, QueryStatus)
    PUBLISHED(QString, RecordNumberStatus)
    PUBLISHED(QString, RowsAffectedStatus)
    Q_PROPERTY(TGetSQLEvent OnGetCurrentSQLStatement MEMBER OnGetCurrentSQLStatement)
    Q_PROPERTY(TSQLTextEvent OnReplaceSQL MEMBER OnReplaceSQL)
    Q_PROPERTY(TNotifyEvent OnQueryStarted MEMBER OnQueryStarted)
    Q_PROPERTY(TNotifyEvent OnQueryProgress MEMBER OnQueryProgress)
    Q_PROPERTY(TNotifyEvent OnQueryStopped MEMBER OnQueryStopped)
    Q_PROPERTY(TNotifyEvent OnShowSQLResults MEMBER OnShowSQLResults)
public:
    /// All three outlive the view model.
    TLumbraSQLViewModel(ILumbraBaseSettings& settings, IKeyValueSettings& storedValues, const IMainWindow& window);
    ~TLumbraSQLViewModel() override;

    TGetSQLEvent OnGetCurrentSQLStatement;
    /// Asks the editor to put this text in place of the script, in a way that can be undone.
    TSQLTextEvent OnReplaceSQL;
    TNotifyEvent OnQueryStarted, OnQueryStopped, OnShowSQLResults;
    /// Fires again and again during a run, inside long statements and between short ones. The handler may let the
    /// window breathe and call QueryAborted, but must leave the connection alone.
    TNotifyEvent OnQueryProgress;
    /// Before a run, with its script and database; the handler may call it off.
    TMethodOf<const QString&, TDLSQLiteMetadata&, bool&> OnConfirmRun;

    const QString& GetSQL() const { return FSQL; }
    void SetSQL(const QString& value);
    /// The script holds nothing but blanks.
    bool IsBlank() const { return IsBlankText(FSQL); }
    TDLSQLiteMetadata* GetMetadata() const { return FMetadata; }
    void SetMetadata(TDLSQLiteMetadata* value);
    /// Its connection is that of the run which opened it, whichever database is current now.
    TDLQuery* GetDataSet() const { return static_cast<TDLQuery*>(&Rows()); }
    void SetSelected(bool value) override;

    // ---- Running

    void ExecuteSQL() { ExecuteScript(GetSelectedSQL()); }
    void ExecuteSQLCurrentLine() { ExecuteScript(GetCurrentSQLLine()); }
    void ExecuteSQLCurrentStatement() { ExecuteScript(GetCurrentSQLStatement()); }
    QString GetCurrentSQLStatement();
    void FormatSQL();
    void ShowSQLResults() { OnShowSQLResults(this); }
    Q_INVOKABLE void QueryAborted(QObject* Sender);

    // ---- The script's file

    /// Absolute; empty for an untitled tab.
    const QString& GetFileName() const { return FFile.GetFileName(); }
    /// The file that holds the tab's text between two runs of the program, also for an untitled one; else empty.
    const QString& GetStoredFileName() const { return FFile.GetStoredFileName(); }
    const TEncoding& GetEncoding() const { return FFile.GetEncoding(); }
    bool GetSaved() const { return FSaved; }
    void SetSaved(bool value);

    /// Replaces the script without asking. An empty name is asked for.
    void Open(const QString& fileName);
    /// Both answer Saved, which stays false when the user cancels. An empty name is asked for.
    bool SaveAs(const QString& fileName = {});
    bool Save() { return SaveAs(GetFileName()); }
    /// The script's file belongs to an open database, or somebody else has written to it since it was last read or
    /// written here.
    bool IsFileTaken() const;
    /// For the end of the program: keeps the text as an untitled script, in a file of the program's own. A tab with
    /// another file stays unsaved.
    void SaveUntitled();
    /// Keeps the text for the next run without a question. Where its own file cannot take it, or must not be replaced,
    /// it becomes an untitled script beside that.
    void SaveUnasked(bool mayReplaceFile);
    /// Asks about a text that would be lost, which any untitled one would. After "true" the tab has to go or get
    /// another text: the file of an untitled one has been deleted.
    bool CanClose();
    /// Opens the file after CanClose.
    Q_INVOKABLE void DropFile(QObject* Sender, const QString& FileName);

protected:
    bool CanReload() const override;
    void LoadWithColumnLayout() override;
    void RefreshFailed() override;
    QString GetSourceSchema() const override;

private:
    void ExecuteScript(QString script);
    void OpenResult(const QString& sql, const TParams& params);
    void ShowRunStatus(const TScriptRun& run);
    void ClearStatus();
    void UpdateFileNameCaption();
    void FileChanged();
    bool ConfirmOverwrite(const QString& fileName) const;

    ILumbraBaseSettings& FSettings;
    IKeyValueSettings& FStoredValues;
    QString FSQL;
    bool FSaved = true;
    TScriptFile FFile;
    TDLSQLiteMetadata* FMetadata = nullptr;
    TEndWatch FMetadataEnd;
    /// What the user last typed for each parameter.
    QHash<QString, QString> FParamCache;
    /// Null between runs.
    TScriptRun* FRun = nullptr;
};

/// ShowFileDialog for a script.
std::optional<QString> ShowSQLFileDialog(IKeyValueSettings& storedValues, TFileDialogMode mode,
                                         const QString& fileName = {});
