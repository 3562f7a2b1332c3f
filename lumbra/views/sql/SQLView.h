#pragma once

#include "lumbra/shell/common/Events.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "platform/data/DataSource.h"

class TPopupMenu;
class TResultsPanel;
class TStopButton;
class TZentButton;
class TZentDBGrid;
class TZentSplitter;

/// The visible half of an SQL tab: the editor, a bar of buttons, and below them the rows of the last query.
/// It runs nothing and owns no query. Its tab owns it. Main thread only.
class TLumbraSQLView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(TDataSource* DataSource READ GetDataSource)
    Q_PROPERTY(QString SQL READ GetSQL WRITE SetSQL)
    Q_PROPERTY(QString SelectedSQL READ GetSelectedSQL)
    Q_PROPERTY(QString CurrentSQLLine READ GetCurrentSQLLine)
    Q_PROPERTY(QString FileNameCaption READ GetFileNameCaption WRITE SetFileNameCaption)
    Q_PROPERTY(QString FileNameHint READ GetFileNameHint WRITE SetFileNameHint)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(TFileEvent OnDropFile MEMBER OnDropFile)
    Q_PROPERTY(TNotifyEvent OnQueryAborted MEMBER OnQueryAborted)
public:
    explicit TLumbraSQLView(QWidget* parent);

    /// The text, the selection or the caret's line has changed.
    TNotifyEvent OnChange;
    /// Exactly one file was dropped on the editor.
    TFileEvent OnDropFile;
    TNotifyEvent OnQueryAborted;

    TDataSource* GetDataSource() const { return FDataSource; }
    TZentSynMemo& SynMemo() const { return *FSynMemo; }
    TZentDBGrid& Grid() const;
    TResultsPanel& Results() const { return *FResults; }
    TZentButton& ExecuteButton() const { return *FExecuteButton; }
    TStopButton& StopButton() const { return *FStopButton; }
    TPopupMenu& SQLPopupMenu() const { return *FSQLPopupMenu; }

    QString GetSQL() const { return FSynMemo->GetText(); }
    /// Another text ends the undo history.
    void SetSQL(const QString& value);
    /// The whole text while nothing is selected.
    const QString& GetSelectedSQL() const { return FSelectedSQL; }
    QString GetCurrentSQLLine() const { return FSynMemo->GetLineText(); }
    QString GetFileNameCaption() const { return FFileNameCaption; }
    void SetFileNameCaption(const QString& value);
    QString GetFileNameHint() const { return FFileNameLabel->GetHint(); }
    void SetFileNameHint(const QString& value) { FFileNameLabel->SetHint(value); }

    Q_INVOKABLE void GetCurrentSQLStatement(QObject* Sender, QString& SQL);
    /// As one step that can be undone.
    Q_INVOKABLE void ReplaceSQL(QObject* Sender, const QString& SQL);
    Q_INVOKABLE void QueryStarted(QObject* Sender);
    Q_INVOKABLE void QueryProgress(QObject* Sender);
    Q_INVOKABLE void QueryStopped(QObject* Sender);
    /// Gives the results half of the view.
    Q_INVOKABLE void ShowSQLResults(QObject* Sender);
    Q_INVOKABLE void HighlightersChange(QObject* Sender);

protected:
    QWidget* GetFirstInputControl() const override { return FSynMemo; }

private:
    void CreateEditor(QWidget* parent);
    QWidget* CreateButtonBar(QWidget* parent);
    void PlaceResults();
    void ApplyMetrics(QObject* sender);
    void EditorStatusChange(QObject* sender, TSynStatusChanges changes);
    void EditorChange(QObject* sender);

    TDataSource* FDataSource = new TDataSource(this);
    TPopupMenu* FSQLPopupMenu;
    TZentSplitter* FSplitter;
    TResultsPanel* FResults;
    TZentSynMemo* FSynMemo = nullptr;
    QWidget* FButtonBar = nullptr;
    TZentButton* FExecuteButton = nullptr;
    TStopButton* FStopButton = nullptr;
    TZentLabel* FFileNameLabel = nullptr;
    QString FFileNameCaption;
    QString FSelectedSQL;
    /// The last run has closed or opened the result.
    bool FResultChanged = false;
    TUxGuideNotify FMetrics;
};
