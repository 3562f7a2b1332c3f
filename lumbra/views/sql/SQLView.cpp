#include "lumbra/views/sql/SQLView.h"

#include "lumbra/sql/Splitter.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/editor/AutoComplete.h"
#include "lumbra/ui/forms/DragDrop.h"
#include "lumbra/ui/grid/DBNavigator.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "lumbra/views/common/Popups.h"
#include "lumbra/views/completion/CompletionProposal.h"
#include "lumbra/views/data/ResultsPanel.h"
#include "lumbra/views/data/SQLiteDBGrid.h"
#include "lumbra/views/sql/StopButton.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>

namespace {

constexpr int ResultsIndex = 1;

/// The place in front of the ";" and the blanks at the script's end. Who has just typed a statement stands behind
/// those, and means that statement.
qsizetype EndOfLastStatement(QStringView script)
{
    while (!script.isEmpty() && (script.back().isSpace() || script.back() == u';'))
        script.chop(1);
    return script.size();
}

} // namespace

TLumbraSQLView::TLumbraSQLView(QWidget* parent)
    : TViewPanel(parent), FSQLPopupMenu(new TPopupMenu(this)), FSplitter(new TZentSplitter(this))
{
    FSQLPopupMenu->SetName("SQLPopupMenu");
    FillParent(*FSplitter);
    auto* top = new QWidget(FSplitter);
    CreateEditor(top);
    // Between editor and buttons in the tab order, so that one key leads from a script to its rows and back.
    FResults = new TResultsPanel(*FDataSource, this);
    FillParent(*FSynMemo);
    top->layout()->setSpacing(0);
    top->layout()->addWidget(CreateButtonBar(top));
    PlaceResults();
    FDataSource->OnStateChange = {this, [this](QObject*) { FResultChanged = true; }};
    FMetrics.Add(this, {this, &TLumbraSQLView::ApplyMetrics});
}

void TLumbraSQLView::CreateEditor(QWidget* parent)
{
    FSynMemo = new TZentSynMemo(parent);
    TSynGutter gutter = FSynMemo->GetGutter();
    gutter.ShowLineNumbers = true;
    FSynMemo->SetGutter(gutter);
    auto* highlighter = new TZentSynSQLiteSyn;
    highlighter->setParent(FSynMemo);
    FSynMemo->SetHighlighter(highlighter);
    FSynMemo->ApplyTheme();
    FSynMemo->SetPopupMenu(FSQLPopupMenu);
    FSynMemo->OnChange = {this, &TLumbraSQLView::EditorChange};
    FSynMemo->OnStatusChange = {this, &TLumbraSQLView::EditorStatusChange};
    GetAutoComplete().AddEditor(*FSynMemo);
    GetCompletionProposal().AddEditor(*FSynMemo);

    auto* dropTarget = new TDragDrop(this);
    dropTarget->SetDropTarget(FSynMemo);
    dropTarget->SetAcceptDrag(true);
    dropTarget->OnDrop = {this, [this](QObject*, QPoint, const QStringList& files) {
                              if (files.size() == 1)
                                  OnDropFile(this, files.first());
                          }};
}

QWidget* TLumbraSQLView::CreateButtonBar(QWidget* parent)
{
    FButtonBar = new QWidget(parent);
    FExecuteButton = new TZentButton(Localize("Execute"), mrNone, FButtonBar);
    FExecuteButton->setFocusPolicy(Qt::TabFocus);
    FStopButton = new TStopButton(FButtonBar);
    FStopButton->OnStop = {this, [this](QObject*) { OnQueryAborted(this); }};
    FFileNameLabel = new TZentLabel({}, FButtonBar);
    FFileNameLabel->SetAlignment(taRightJustify);
    FFileNameLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    FFileNameLabel->OnResize = {this, [this](QObject*) { SetFileNameCaption(FFileNameCaption); }};

    auto* row = new QHBoxLayout(FButtonBar);
    TZentDBNavigator* navigator = FResults->CreateNavigator(FButtonBar);
    FResults->ShowWithGrid(*navigator);
    row->addWidget(navigator);
    row->addWidget(FExecuteButton);
    row->addWidget(FStopButton);
    row->addWidget(FFileNameLabel, 1);
    return FButtonBar;
}

void TLumbraSQLView::PlaceResults()
{
    FSplitter->addWidget(FResults);
    FSplitter->SetAlign(alBottom);
    FSplitter->setCollapsible(ResultsIndex, true);
    FSplitter->setSizes({1, 0});
}

void TLumbraSQLView::ApplyMetrics(QObject*)
{
    constexpr int LeastSplitterHeight = 8;
    const IUxGuide& guide = GetUxGuide();
    const int horizontal = guide.GetSpacingSmallestSpaceBetweenControlsHorz();
    const int vertical = guide.GetSpacingSmallestSpaceBetweenControlsVert();
    layout()->setContentsMargins(horizontal, vertical, horizontal, vertical);
    FButtonBar->layout()->setContentsMargins(0, vertical, 0, 0);
    FButtonBar->layout()->setSpacing(horizontal);
    FSplitter->setHandleWidth(std::max(guide.GetDefaultSplitterHeight(), LeastSplitterHeight));
}

TZentDBGrid& TLumbraSQLView::Grid() const
{
    return FResults->Grid();
}

void TLumbraSQLView::SetFileNameCaption(const QString& value)
{
    FFileNameCaption = value;
    // The tab shows the name too, so a label that is too narrow stays empty rather than show a scrap of it.
    const bool fits = FFileNameLabel->fontMetrics().horizontalAdvance(value) <= FFileNameLabel->width();
    FFileNameLabel->setText(fits ? value : QString());
}

void TLumbraSQLView::SetSQL(const QString& value)
{
    if (value == GetSQL())
        return;
    FSynMemo->SetText(value);
    EditorChange(this);
}

void TLumbraSQLView::EditorStatusChange(QObject* sender, TSynStatusChanges changes)
{
    if (changes & (scAll | scSelection | scCaretY))
        EditorChange(sender);
}

void TLumbraSQLView::EditorChange(QObject*)
{
    // The editor shares its whole text with whoever asks, so moving the caret copies nothing.
    FSelectedSQL = FSynMemo->GetSelAvail() ? FSynMemo->GetSelText() : GetSQL();
    OnChange(this);
}

void TLumbraSQLView::GetCurrentSQLStatement(QObject*, QString& SQL)
{
    const TSynEditStringList& lines = FSynMemo->GetLines();
    const QString script = GetSQL();
    const qsizetype caret = lines.IndexOf(lines.Clamp(FSynMemo->GetCaretXY()));
    SQL = StatementAt(script, std::min(caret, EndOfLastStatement(script))).toString();
}

void TLumbraSQLView::ReplaceSQL(QObject*, const QString& SQL)
{
    FSynMemo->InUndoBlock([&] {
        FSynMemo->SelectAll();
        FSynMemo->SetSelText(SQL);
    });
}

void TLumbraSQLView::QueryStarted(QObject*)
{
    FResultChanged = false;
    // The editor keeps the focus, and a proposal would open over a script that has run already.
    GetCompletionProposal().Dismiss();
    // Undo takes back what is typed after this run, and not the statement that has run with it.
    FSynMemo->GetDocument().GetUndoList().AddGroupBreak();
    FStopButton->QueryStarted();
}

void TLumbraSQLView::QueryProgress(QObject*)
{
    FStopButton->QueryProgress();
}

void TLumbraSQLView::QueryStopped(QObject*)
{
    constexpr int LeastLines = 3;
    FStopButton->QueryStopped();
    // Who corrects a statement that has failed must not type into the rows of an earlier one.
    if (!FResultChanged)
        return;
    const TDataSet* result = FDataSource->GetDataSet();
    // A pragma that sets something has no columns, and nothing to look at.
    if (!result || !result->GetActive() || result->GetFieldCount() == 0)
        return;
    if (FSplitter->sizes().at(ResultsIndex) < LeastLines * GetUxGuide().GetTextBoxHeight())
        ShowSQLResults(this);
    // Who goes on typing in the editor means the script, not the rows. By the window's own focus: another program may
    // be in front.
    if (Grid().isVisible() && window()->focusWidget() != FSynMemo)
        Grid().GetView().setFocus();
}

void TLumbraSQLView::ShowSQLResults(QObject*)
{
    FSplitter->setSizes({height() / 2, height() / 2});
}

void TLumbraSQLView::HighlightersChange(QObject*)
{
    FSynMemo->ApplyTheme();
}
