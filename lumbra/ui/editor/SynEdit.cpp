#include "lumbra/ui/editor/SynEdit.h"

#include "lumbra/ui/controls/FixedPitchFont.h"
#include "lumbra/ui/editor/input/DragAndDrop.h"
#include "lumbra/ui/editor/input/Keyboard.h"
#include "lumbra/ui/editor/input/Mouse.h"
#include "lumbra/ui/editor/text/RunThen.h"
#include "lumbra/ui/editor/view/ScrollBars.h"

#include <QGuiApplication>
#include <QInputMethod>

#include <utility>

TCustomSynEdit::TCustomSynEdit(QWidget* parent)
    : TControl(parent), FScrollBars(std::make_unique<TEditorScrollBars>(*this)),
      FKeyboard(std::make_unique<TKeyboardInput>(*this)), FMouse(std::make_unique<TMouseInput>(*this)),
      FDragAndDrop(std::make_unique<TDragAndDrop>(*this))
{
    FDocument->AddObserver(*this);
    SetDefaultKeystrokes();
    // Without this, accents typed with dead keys are lost.
    setAttribute(Qt::WA_InputMethodEnabled);
    setFocusPolicy(Qt::StrongFocus);
    setAcceptDrops(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    viewport()->setMouseTracking(true);
    viewport()->setCursor(Qt::IBeamCursor);
    setFont(FixedPitchFont(QFont("Courier New", 10)));
    MeasureFont();
    resize(200, 150);
}

TCustomSynEdit::~TCustomSynEdit()
{
    AnnounceDestruction();
    FDocument->RemoveObserver(*this);
}

void TCustomSynEdit::Update(const std::function<void()>& changes)
{
    BeginUpdate();
    RunThen(changes, [this] { EndUpdate(); });
}

void TCustomSynEdit::EndUpdate()
{
    Assert(FPaintLock > 0, "No update is under way");
    if (FPaintLock == 1)
        SettleWindow();
    if (--FPaintLock == 0)
        ReportChanges();
}

TCustomSynEdit::TStatus TCustomSynEdit::GetStatus() const
{
    return {GetCaretState(), GetTopLine(), GetLeftChar(), FInsertMode, FReadOnly, GetModified()};
}

void TCustomSynEdit::ReportChanges()
{
    const TStatus now = GetStatus();
    const TStatus before = std::exchange(FReportedStatus, now);
    const std::pair<bool, TSynStatusChange> differences[] = {
        {now.CaretState.Caret.Char != before.CaretState.Caret.Char, scCaretX},
        {now.CaretState.Caret.Line != before.CaretState.Caret.Line, scCaretY},
        {now.CaretState.Selection != before.CaretState.Selection, scSelection},
        {now.TopLine != before.TopLine, scTopLine},
        {now.LeftChar != before.LeftChar, scLeftChar},
        {now.InsertMode != before.InsertMode, scInsertMode},
        {now.ReadOnly != before.ReadOnly, scReadOnly},
        {now.Modified != before.Modified, scModified},
    };
    for (const auto& [differs, change] : differences) {
        if (differs)
            FStatusChanges |= change;
    }
    if (std::exchange(FTextChanged, false))
        OnChange(this);
    if (FStatusChanges && OnStatusChange)
        OnStatusChange(this, std::exchange(FStatusChanges, {}));
}

void TCustomSynEdit::LinesReplaced(const TLineChange& change)
{
    const bool rowsMoved = FLayout.LinesReplaced(change);
    const bool coloursMoved = FScanner.LinesReplaced(change);
    FView.InvalidateLines(change.Start.Line, rowsMoved || coloursMoved ? TEditorViewport::ToTheEnd : change.Start.Line);
    if (rowsMoved)
        FView.InvalidateGutterLines(change.Start.Line, TEditorViewport::ToTheEnd);
    FMarks.LinesReplaced(change, GetLines().Count());
    FTextChanged = true;

    // The command that made the change puts the caret where it belongs; this is for everybody else.
    PutCaret(AllowedCaret(FCaret));
    Select({FCaret, FCaret, FSelection.Mode});
}

void TCustomSynEdit::TextAssigned()
{
    FLayout.Reset(GetLines());
    FScanner.Reset(GetLines());
    FMarks.Clear();
    PutCaret({1, 1});
    FSelection = {FCaret, FCaret, FSelectionMode};
    FView.ScrollTo({1, 1});
    FView.InvalidateAll();
    FStatusChanges |= scAll;
}

void TCustomSynEdit::SetHighlighter(TSynCustomHighlighter* value)
{
    const THighlighterChangeEvent changed(this, &TCustomSynEdit::HighlighterChanged);
    if (TSynCustomHighlighter* former = GetHighlighter())
        former->UnhookAttrChangeEvent(changed);
    if (value)
        value->HookAttrChangeEvent(changed);
    FHighlighterWatch.Watch(value, [this] {
        FScanner.SetHighlighter(nullptr);
        HighlighterChanged(THighlighterChange::Looks);
    });
    FScanner.SetHighlighter(value);
    HighlighterChanged(THighlighterChange::Looks);
}

void TCustomSynEdit::HighlighterChanged(THighlighterChange change)
{
    if (change == THighlighterChange::Syntax)
        FScanner.Reset(GetLines());
    if (StylesInUse() != FMeasuredStyles)
        MeasureFont();
    else
        Repaint();
}

void TCustomSynEdit::FindMatchingBracket()
{
    if (const auto partner = GetMatchingBracket())
        GoTo(*partner, TCaretMove::Plain);
}

QString TCustomSynEdit::GetWordAtMouse() const
{
    const auto position = GetPositionOfMouse();
    return position ? GetWordAtRowCol(*position) : QString();
}

void TCustomSynEdit::PlaceMark(std::unique_ptr<TSynEditMark> mark)
{
    OnPlaceBookmark(this, mark);
    if (!mark)
        return;
    ClearBookMark(mark->GetBookmarkNumber());
    FMarks.Add(std::move(mark));
}

void TCustomSynEdit::SetBookMark(int number, TBufferCoord position)
{
    constexpr int highestNumber = 9;
    if (number < 0 || number > highestNumber || position.Line < 1 || position.Line > GetLines().Count())
        return;
    auto mark = std::make_unique<TSynEditMark>(position, number, number);
    mark->SetInternalImage(FBookMarkOptions.BookmarkImages.isEmpty());
    PlaceMark(std::move(mark));
}

std::optional<TBufferCoord> TCustomSynEdit::GetBookMark(int number) const
{
    const TSynEditMark* mark = FMarks.FindBookmark(number);
    return mark ? std::optional(mark->GetPosition()) : std::nullopt;
}

void TCustomSynEdit::ClearBookMark(int number)
{
    if (TSynEditMark* mark = FMarks.FindBookmark(number)) {
        OnClearBookmark(this, mark);
        FMarks.Extract(mark);
    }
}

void TCustomSynEdit::SetOptions(TSynEditorOptions value)
{
    const TSynEditorOptions changed = FOptions ^ value;
    Update([&] {
        FOptions = value;
        if (changed & eoScrollPastEol) {
            PutCaret(AllowedCaret(FCaret));
            Select(FSelection);
        }
        if (changed & (eoShowSpecialChars | eoSpecialLineDefaultFg))
            FView.InvalidateAll();
    });
}

void TCustomSynEdit::SetReadOnly(bool value)
{
    Update([&] { FReadOnly = value; });
    // The input method only asks when the focus arrives, and would stay off for dead keys.
    if (hasFocus())
        QGuiApplication::inputMethod()->update(Qt::ImEnabled);
}

void TCustomSynEdit::SetMaxScrollWidth(int value)
{
    Update([&] { FMaxScrollWidth = std::clamp(value, 1, std::numeric_limits<int>::max() - 1); });
}
