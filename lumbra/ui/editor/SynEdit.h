#pragma once

#include "lumbra/ui/editor/Events.h"
#include "lumbra/ui/editor/commands/KeyStrokes.h"
#include "lumbra/ui/editor/text/Document.h"
#include "lumbra/ui/editor/text/Words.h"
#include "lumbra/ui/editor/view/Appearance.h"
#include "lumbra/ui/editor/view/Layout.h"
#include "lumbra/ui/editor/view/SyntaxScanner.h"
#include "lumbra/ui/editor/view/Viewport.h"
#include "platform/ui/Control.h"

#include <QAbstractScrollArea>

class QMenu;
class TDragAndDrop;
class TEditorScrollBars;
class TKeyboardInput;
class TMouseInput;

/// What a caret move does to the selection.
enum class TCaretMove { Plain, Selecting };

/// The editor for SQL and other source text. It keeps caret, selection and properties, and leaves the
/// rest to its parts: `text/` holds the document with its history, `view/` lays it out and paints it,
/// `input/` turns keys and mouse into commands, and `commands/` carries those out through this interface.
/// Changes only take note of themselves; when the outermost update ends, the window follows and the
/// events fire, once each. Places outside the text are moved into it. Main thread only.
class TCustomSynEdit : public TControl<QAbstractScrollArea>, private IDocumentObserver {
    Q_OBJECT
public:
    explicit TCustomSynEdit(QWidget* parent = nullptr);
    ~TCustomSynEdit() override;

    /// After every command that changed the text, but not when `Text` is assigned.
    TNotifyEvent OnChange;
    TStatusChangeEvent OnStatusChange;
    TProcessCommandEvent OnProcessCommand;
    TProcessCommandEvent OnProcessUserCommand;
    TProcessCommandEvent OnCommandProcessed;
    TSynTextEvent OnContextHelp;
    TReplaceTextEvent OnReplaceText;
    /// There was no match at all, not even one that was skipped.
    TSynTextEvent OnSearchNotFound;
    TPlaceMarkEvent OnPlaceBookmark;
    TClearMarkEvent OnClearBookmark;
    TSynKeyEvent OnKeyDown;
    TSynKeyEvent OnKeyUp;
    TSynKeyPressEvent OnKeyPress;
    TSynMouseEvent OnMouseDown;
    TSynMouseEvent OnMouseMove;
    TSynMouseEvent OnMouseUp;
    TNotifyEvent OnDblClick;
    TMouseCursorEvent OnMouseCursor;
    TDropFilesEvent OnDropFiles;
    TGutterClickEvent OnGutterClick;
    TGutterGetTextEvent OnGutterGetText;
    TGutterPaintEvent OnGutterPaint;
    TSpecialLineColorsEvent OnSpecialLineColors;
    TSynPaintEvent OnPaint;
    /// For what depends on the caret: while it is assigned, every caret move repaints the text.
    TSynPaintEvent OnPaintTransient;
    TSynScrollEvent OnScroll;
    TNotifyEvent OnResize;

    // ---- Updates

    void BeginUpdate() { ++FPaintLock; }
    void EndUpdate();
    int GetPaintLock() const { return FPaintLock; }
    /// Runs `changes` between `BeginUpdate` and `EndUpdate`.
    void Update(const std::function<void()>& changes);

    // ---- Text and history (SynEditText.cpp)

    TSynEditDocument& GetDocument() const { return *FDocument; }
    const TSynEditStringList& GetLines() const { return FDocument->GetLines(); }
    /// With the line breaks as they came in.
    QString GetText() const { return GetLines().GetText(); }
    /// Starts a new history. To replace what the user wrote, select all and set `SelText`.
    void SetText(const QString& value) { FDocument->SetText(value); }
    QString GetLineText() const { return GetLines().Line(FCaret.Line); }
    void SetLineText(const QString& value);
    /// An ordinary change that can be undone; the caret goes behind the new text.
    void ReplaceText(TBufferCoord begin, TBufferCoord end, const QString& text);
    QString GetSelText() const;
    void SetSelText(const QString& value);
    void ClearSelection();
    void ClearAll();
    void Clear() { ClearAll(); }
    /// Inserts `text` as a column block in place of the one between the two corners.
    void InsertBlock(TBufferCoord begin, TBufferCoord end, const QString& text);
    void DoBlockIndent() { ExecuteCommand({ecBlockIndent}); }
    void DoBlockUnindent() { ExecuteCommand({ecBlockUnindent}); }

    void CopyToClipboard();
    void DoCopyToClipboard(const QString& text);
    void CutToClipboard();
    bool CanPaste() const;
    void PasteFromClipboard();

    bool GetModified() const { return FDocument->GetUndoList().GetModified(); }
    void SetModified(bool value) { FDocument->SetModified(value); }
    bool CanUndo() const { return !FReadOnly && FDocument->GetUndoList().NextUndo(); }
    bool CanRedo() const { return !FReadOnly && FDocument->GetUndoList().NextRedo(); }
    void Undo();
    void Redo();
    void ClearUndo() { FDocument->GetUndoList().Clear(); }
    int GetMaxUndo() const { return FDocument->GetUndoList().GetMaxUndo(); }
    void SetMaxUndo(int value) { FDocument->GetUndoList().SetMaxUndo(value); }
    void LockUndo() { FDocument->LockUndo(); }
    void UnlockUndo() { FDocument->UnlockUndo(); }
    /// What happens in between is undone in one step of its own, with caret and selection.
    void BeginUndoBlock();
    void EndUndoBlock();
    void InUndoBlock(const std::function<void()>& changes);
    /// One step too, but one that joins its like when undo is grouped, as typed letters do.
    void InUndoStep(const std::function<void()>& changes);

    /// Shows and edits another document until it is unhooked.
    void HookTextBuffer(std::shared_ptr<TSynEditDocument> document);
    void UnHookTextBuffer();
    /// Shares the document of `other`, at most until that editor ends.
    void SetLinesPointer(TCustomSynEdit& other);
    void RemoveLinesPointer();

    TSynEditSearchCustom* GetSearchEngine() const { return FSearchEngine; }
    void SetSearchEngine(TSynEditSearchCustom* value) { FSearchEngine = value; }
    /// Returns how many matches were found or replaced.
    int SearchReplace(const QString& search, const QString& replace, TSynSearchOptions options);

    // ---- Caret and selection (SynEditCaret.cpp)

    TBufferCoord GetCaretXY() const { return FCaret; }
    /// Ends the selection and scrolls to the caret.
    void SetCaretXY(TBufferCoord value);
    int GetCaretX() const { return FCaret.Char; }
    void SetCaretX(int value) { SetCaretXY({value, FCaret.Line}); }
    int GetCaretY() const { return FCaret.Line; }
    void SetCaretY(int value) { SetCaretXY({FCaret.Char, value}); }
    TDisplayCoord GetDisplayXY() const;
    int GetDisplayX() const { return GetDisplayXY().Column; }
    int GetDisplayY() const { return GetDisplayXY().Row; }
    /// Leaves the selection alone.
    void MoveCaretTo(TBufferCoord position);
    /// Moves as the user does: what is typed next is undone apart from what was typed before.
    void GoTo(TBufferCoord position, TCaretMove move);
    void GoTo(TDisplayCoord position, TCaretMove move);
    /// Up or down, in the same column as far as the rows allow.
    void GoToRow(int row, TCaretMove move);
    void GotoLineAndCenter(int line);

    TCaretState GetCaretState() const { return {FCaret, FSelection}; }
    /// The caret may stay beyond the end of its line here, whatever the options say.
    void SetCaretState(const TCaretState& value);
    void SetCaretAndSelection(TBufferCoord caret, TBufferCoord before, TBufferCoord after);
    const TSelection& GetSelection() const { return FSelection; }
    bool GetSelAvail() const;
    TBufferCoord GetBlockBegin() const { return FSelection.Begin(); }
    /// Moves both ends.
    void SetBlockBegin(TBufferCoord value) { Select({value, value, FSelectionMode}); }
    TBufferCoord GetBlockEnd() const { return FSelection.End(); }
    void SetBlockEnd(TBufferCoord value) { Select({FSelection.Anchor, value, FSelectionMode}); }
    /// The lowest and the highest line and character of the selection.
    TSelection UnifiedSelection() const;
    bool IsPointInSelection(TBufferCoord position) const;
    bool GetSelTabBlock() const;
    bool GetSelTabLine() const;
    /// Always in normal mode.
    void SelectAll();
    void SetWordBlock(TBufferCoord position);
    void SetSelWord() { SetWordBlock(FCaret); }
    /// The mode for new selections; the active one is that of the present selection.
    TSynSelectionMode GetSelectionMode() const { return FSelectionMode; }
    void SetSelectionMode(TSynSelectionMode value);
    TSynSelectionMode GetActiveSelectionMode() const { return FSelection.Mode; }
    void SetActiveSelectionMode(TSynSelectionMode value) { Select({FSelection.Anchor, FSelection.Head, value}); }

    /// Offsets in `Text`, counted from 0.
    qint64 RowColToCharIndex(TBufferCoord position) const { return GetLines().IndexOf(position); }
    TBufferCoord CharIndexToRowCol(qint64 index) const { return GetLines().PositionOf(index); }
    qint64 GetSelStart() const { return RowColToCharIndex(GetSelAvail() ? GetBlockBegin() : FCaret); }
    void SetSelStart(qint64 value) { SetCaretXY(PositionInText(value)); }
    qint64 GetSelEnd() const { return RowColToCharIndex(GetSelAvail() ? GetBlockEnd() : FCaret); }
    void SetSelEnd(qint64 value) { SetBlockEnd(PositionInText(value)); }
    qint64 GetSelLength() const { return GetSelEnd() - GetSelStart(); }
    void SetSelLength(qint64 value);

    // ---- Words, tokens and marks

    TWordFinder GetWords() const { return {GetLines(), GetHighlighter(), FAdditionalWordChars}; }
    QString GetWordAtRowCol(TBufferCoord position) const { return GetWords().WordAt(position); }
    QString GetWordAtCursor() const { return GetWordAtRowCol(FCaret); }
    QString GetWordAtMouse() const;
    TBufferCoord NextWordPos() const { return GetWords().NextWordPosEx(FCaret); }
    TBufferCoord PrevWordPos() const { return GetWords().PrevWordPosEx(FCaret); }
    TBufferCoord WordStart() const { return GetWords().WordStartEx(FCaret); }
    TBufferCoord WordEnd() const { return GetWords().WordEndEx(FCaret); }
    QString GetAdditionalIdentChars() const { return FAdditionalWordChars.Ident; }
    void SetAdditionalIdentChars(const QString& value) { FAdditionalWordChars.Ident = value; }
    QString GetAdditionalWordBreakChars() const { return FAdditionalWordChars.WordBreak; }
    void SetAdditionalWordBreakChars(const QString& value) { FAdditionalWordChars.WordBreak = value; }

    const TSyntaxScanner& GetScanner() const { return FScanner; }
    TSynCustomHighlighter* GetHighlighter() const { return FScanner.GetHighlighter(); }
    void SetHighlighter(TSynCustomHighlighter* value);
    std::optional<TSynToken> GetHighlighterAttriAtRowCol(TBufferCoord at) const { return FScanner.TokenAt(at); }
    std::optional<TBufferCoord> GetMatchingBracketEx(TBufferCoord at) const { return FScanner.MatchingBracket(at); }
    std::optional<TBufferCoord> GetMatchingBracket() const { return GetMatchingBracketEx(FCaret); }
    void FindMatchingBracket();

    TSynEditMarkList& GetMarks() { return FMarks; }
    /// Adds the mark as `OnPlaceBookmark` leaves it, in place of a bookmark of the same number.
    void PlaceMark(std::unique_ptr<TSynEditMark> mark);
    /// Numbers outside 0 to 9 and lines outside the text are ignored.
    void SetBookMark(int number, TBufferCoord position);
    std::optional<TBufferCoord> GetBookMark(int number) const;
    bool IsBookmark(int number) const { return GetBookMark(number).has_value(); }
    void ClearBookMark(int number);
    void GotoBookMark(int number);

    // ---- Commands and input (SynEditInput.cpp)

    /// Lets the events and the registered handlers see, change or cancel the command, and executes it.
    virtual void CommandProcessor(TCommandCall call);
    virtual void ExecuteCommand(const TCommandCall& call);
    void RegisterCommandHandler(const THookedCommandEvent& handler) { FCommandHandlers.Add(handler); }
    void UnregisterCommandHandler(const THookedCommandEvent& handler) { FCommandHandlers.Remove(handler); }
    TSynEditKbdHandler& GetKbdHandler() { return FKbdHandler; }
    TSynEditKeyStrokes& GetKeystrokes() { return FKeystrokes; }
    void AddKey(TSynEditorCommand command, QKeyCombination key, std::optional<QKeyCombination> secondKey = {});
    void SetDefaultKeystrokes() { FKeystrokes.ResetDefaults(); }
    /// Moves or copies the selection of `source` to a point of the text area.
    void DragDrop(TCustomSynEdit& source, QPoint point, Qt::KeyboardModifiers modifiers);

    /// The control that was added last takes the focus in the editor's place.
    void AddFocusControl(QWidget* control) { FFocusList.append(control); }
    void RemoveFocusControl(QWidget* control) { FFocusList.removeAll(control); }
    void SetFocus();
    QMenu* GetPopupMenu() const;
    void SetPopupMenu(QMenu* value);

    // ---- The window (SynEditView.cpp); pixels are those of `viewport()`

    const TEditorLayout& GetLayout() const { return FLayout; }
    const TCellMetrics& GetMetrics() const { return FMetrics; }
    const TEditorViewport& GetView() const { return FView; }
    int GetCharWidth() const { return FMetrics.CharWidth(); }
    int GetLineHeight() const { return FMetrics.LineHeight(); }
    int GetCharsInWindow() const { return FView.CharsInWindow(); }
    int GetLinesInWindow() const { return FView.LinesInWindow(); }
    /// The first row and the first column that are shown.
    int GetTopLine() const { return FView.Origin().Row; }
    void SetTopLine(int value);
    int GetLeftChar() const { return FView.Origin().Column; }
    void SetLeftChar(int value);
    bool IsScrolling() const;
    bool CaretInView() const;
    void EnsureCursorPosVisible(TCaretPlacing placing = TCaretPlacing::NearestEdge);

    int GetDisplayLineCount() const { return FLayout.RowCount(); }
    int LineToRow(int line) const { return FLayout.LineToRow(line); }
    int RowToLine(int row) const { return FLayout.RowToLine(row); }
    TDisplayCoord BufferToDisplayPos(TBufferCoord position) const { return FLayout.BufferToDisplayPos(position); }
    TBufferCoord DisplayToBufferPos(TDisplayCoord position) const { return FLayout.DisplayToBufferPos(position); }
    QPoint RowColumnToPixels(TDisplayCoord position) const;
    TDisplayCoord PixelsToRowColumn(QPoint point) const;
    /// The boundary between cells that is nearest to the point, in one of the rows that are shown.
    TDisplayCoord PixelsToNearestRowColumn(QPoint point) const;
    std::optional<TBufferCoord> GetPositionOfMouse() const;

    void InvalidateLines(int firstLine, int lastLine);
    void InvalidateLine(int line) { InvalidateLines(line, line); }
    void InvalidateSelection() { InvalidateLines(GetBlockBegin().Line, GetBlockEnd().Line); }
    void InvalidateGutterLines(int firstLine, int lastLine);
    void InvalidateGutterLine(int line) { InvalidateGutterLines(line, line); }
    void InvalidateGutter() { InvalidateGutterLines(1, TEditorViewport::ToTheEnd); }

    // ---- Behaviour

    TSynEditorOptions GetOptions() const { return FOptions; }
    void SetOptions(TSynEditorOptions value);
    bool HasOption(TSynEditorOption option) const { return FOptions.testFlag(option); }
    void SetOption(TSynEditorOption option, bool on) { SetOptions(TSynEditorOptions(FOptions).setFlag(option, on)); }
    /// Stops the user's commands; a program can still set `Text` and `SelText`.
    bool GetReadOnly() const { return FReadOnly; }
    void SetReadOnly(bool value);
    bool GetInsertMode() const { return FInsertMode; }
    void SetInsertMode(bool value) { SetAndRepaint(FInsertMode, value); }
    bool GetWordWrap() const { return FLayout.GetWrapWidth().has_value(); }
    void SetWordWrap(bool value);
    int GetTabWidth() const { return FLayout.GetTabWidth(); }
    void SetTabWidth(int value);
    /// How far right one can go with `eoScrollPastEol`; longer lines can be reached all the same.
    int GetMaxScrollWidth() const { return FMaxScrollWidth; }
    void SetMaxScrollWidth(int value);
    bool GetWantReturns() const { return FWantReturns; }
    void SetWantReturns(bool value) { FWantReturns = value; }
    bool GetWantTabs() const { return FWantTabs; }
    void SetWantTabs(bool value) { FWantTabs = value; }

    // ---- Looks

    TColor GetColor() const { return FColor; }
    void SetColor(TColor value) { SetAndRepaint(FColor, value); }
    TColor GetFontColor() const { return FFontColor; }
    void SetFontColor(TColor value) { SetAndRepaint(FFontColor, value); }
    TColor GetActiveLineColor() const { return FActiveLineColor; }
    void SetActiveLineColor(TColor value) { SetAndRepaint(FActiveLineColor, value); }
    const TSynSelectedColor& GetSelectedColor() const { return FSelectedColor; }
    void SetSelectedColor(const TSynSelectedColor& value) { SetAndRepaint(FSelectedColor, value); }
    bool GetHideSelection() const { return FHideSelection; }
    void SetHideSelection(bool value) { SetAndRepaint(FHideSelection, value); }
    /// The column behind which a line is drawn; 0 for none.
    int GetRightEdge() const { return FRightEdge; }
    void SetRightEdge(int value) { SetAndRepaint(FRightEdge, value); }
    TColor GetRightEdgeColor() const { return FRightEdgeColor; }
    void SetRightEdgeColor(TColor value) { SetAndRepaint(FRightEdgeColor, value); }
    const TSynGutter& GetGutter() const { return FGutter; }
    void SetGutter(const TSynGutter& value) { SetAndRepaint(FGutter, value); }
    const TSynBookMarkOpt& GetBookMarkOptions() const { return FBookMarkOptions; }
    void SetBookMarkOptions(const TSynBookMarkOpt& value) { SetAndRepaint(FBookMarkOptions, value); }
    const TSynGlyph& GetWordWrapGlyph() const { return FWordWrapGlyph; }
    void SetWordWrapGlyph(const TSynGlyph& value) { SetAndRepaint(FWordWrapGlyph, value); }
    TSynEditCaretType GetInsertCaret() const { return FInsertCaret; }
    void SetInsertCaret(TSynEditCaretType value) { SetAndRepaint(FInsertCaret, value); }
    TSynEditCaretType GetOverwriteCaret() const { return FOverwriteCaret; }
    void SetOverwriteCaret(TSynEditCaretType value) { SetAndRepaint(FOverwriteCaret, value); }
    bool GetAlwaysShowCaret() const { return FAlwaysShowCaret; }
    void SetAlwaysShowCaret(bool value) { SetAndRepaint(FAlwaysShowCaret, value); }
    TScrollStyle GetScrollBars() const { return FScrollBarStyle; }
    void SetScrollBars(TScrollStyle value) { SetAndRepaint(FScrollBarStyle, value); }
    /// `clNone` is the colour of tool tips.
    TColor GetScrollHintColor() const { return FScrollHintColor; }
    void SetScrollHintColor(TColor value) { FScrollHintColor = value; }
    TScrollHintFormat GetScrollHintFormat() const { return FScrollHintFormat; }
    void SetScrollHintFormat(TScrollHintFormat value) { FScrollHintFormat = value; }
    TBorderStyle GetBorderStyle() const { return frameShape() == NoFrame ? bsNone : bsSingle; }
    void SetBorderStyle(TBorderStyle value) { setFrameShape(value == bsNone ? NoFrame : StyledPanel); }
    int GetExtraLineSpacing() const { return FExtraLineSpacing; }
    void SetExtraLineSpacing(int value);
    TSynFontSmoothMethod GetFontSmoothing() const { return FFontSmoothing; }
    void SetFontSmoothing(TSynFontSmoothMethod value);

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    /// What had been reported when the last update ended.
    struct TStatus {
        TCaretState CaretState;
        int TopLine = 1;
        int LeftChar = 1;
        bool InsertMode = true;
        bool ReadOnly = false;
        bool Modified = false;
    };

    void ChangeBegins() override { BeginUpdate(); }
    void LinesReplaced(const TLineChange& change) override;
    void TextAssigned() override;
    void ChangeEnds() override { EndUpdate(); }
    void ShowDocument(std::shared_ptr<TSynEditDocument> document);

    TBufferCoord PositionInText(qint64 index) const;
    /// Where the options let the caret stand.
    TBufferCoord AllowedCaret(TBufferCoord position) const;
    void PutCaret(TBufferCoord position);
    void Select(TSelection selection);
    void Move(TCaretMove move, const std::function<void()>& moveCaret);
    void CenterOn(TBufferCoord position);

    template <typename T>
    void SetAndRepaint(T& field, const T& value)
    {
        field = value;
        Repaint();
    }
    void Repaint();
    void MeasureFont();
    std::vector<TFontStyles> StylesInUse() const;
    void HighlighterChanged(THighlighterChange change);
    void SettleWindow();
    void FitToWindow();
    /// Keeps the same text at the top of the window while `change` rearranges the rows.
    void Relayout(const std::function<void()>& change);
    TStatus GetStatus() const;
    void ReportChanges();
    void NotifyCommandHandlers(TCommandPhase phase, TCommandCall& call);
    bool HandleEvent(QEvent& event);
    bool HandleViewportEvent(QEvent& event);
    void FocusChanged(TSynEditorCommand command);
    bool ShowPopupMenu(QPoint point);
    void Paint(const QRect& area);

    std::shared_ptr<TSynEditDocument> FOwnDocument = std::make_shared<TSynEditDocument>();
    std::shared_ptr<TSynEditDocument> FDocument = FOwnDocument;
    TCellMetrics FMetrics;
    TEditorLayout FLayout{GetLines(), FMetrics};
    TSyntaxScanner FScanner{GetLines()};
    TSynEditMarkList FMarks{[this] { InvalidateGutter(); }};
    TSynEditKeyStrokes FKeystrokes;
    TSynEditKbdHandler FKbdHandler;
    TObserverList<THookedCommandEvent> FCommandHandlers;
    TEditorViewport FView{*this};
    std::unique_ptr<TEditorScrollBars> FScrollBars;
    std::unique_ptr<TKeyboardInput> FKeyboard;
    std::unique_ptr<TMouseInput> FMouse;
    std::unique_ptr<TDragAndDrop> FDragAndDrop;

    TBufferCoord FCaret;
    /// The caret stands at the start of a wrapped row, but is shown at the end of the row above.
    bool FCaretAtEOL = false;
    /// The column in which a run of moves up and down began.
    std::optional<int> FLastCaretX;
    TSelection FSelection;
    TSynSelectionMode FSelectionMode = smNormal;

    int FPaintLock = 0;
    TStatus FReportedStatus;
    TSynStatusChanges FStatusChanges;
    bool FTextChanged = false;

    TEndWatch FChainedEditor;
    TEndWatch FHighlighterWatch;
    std::vector<TFontStyles> FMeasuredStyles;
    QPointer<TSynEditSearchCustom> FSearchEngine;
    QPointer<QObject> FPopupMenu;
    QList<QPointer<QWidget>> FFocusList;
    TAdditionalWordChars FAdditionalWordChars;

    TSynEditorOptions FOptions = DefaultEditorOptions;
    bool FReadOnly = false;
    bool FInsertMode = true;
    bool FWantReturns = true;
    bool FWantTabs = false;
    int FMaxScrollWidth = 1024;

    TColor FColor = clWindow;
    TColor FFontColor = clWindowText;
    TColor FActiveLineColor = clNone;
    TSynSelectedColor FSelectedColor;
    bool FHideSelection = false;
    int FRightEdge = 80;
    TColor FRightEdgeColor = clSilver;
    TSynGutter FGutter;
    TSynBookMarkOpt FBookMarkOptions;
    TSynGlyph FWordWrapGlyph;
    TSynEditCaretType FInsertCaret = ctVerticalLine;
    TSynEditCaretType FOverwriteCaret = ctBlock;
    bool FAlwaysShowCaret = false;
    TScrollStyle FScrollBarStyle = ssBoth;
    TColor FScrollHintColor = clNone;
    TScrollHintFormat FScrollHintFormat = shfTopLineOnly;
    int FExtraLineSpacing = 0;
    TSynFontSmoothMethod FFontSmoothing = fsmAntiAlias;
};

/// The editor with its properties published, so that bindings find them by name.
class TSynEdit : public TCustomSynEdit {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(TColor Color READ GetColor WRITE SetColor)
    Q_PROPERTY(TColor ActiveLineColor READ GetActiveLineColor WRITE SetActiveLineColor)
    Q_PROPERTY(ControlTypes::TBorderStyle BorderStyle READ GetBorderStyle WRITE SetBorderStyle)
    Q_PROPERTY(int ExtraLineSpacing READ GetExtraLineSpacing WRITE SetExtraLineSpacing)
    Q_PROPERTY(SynEditTypes::TSynFontSmoothMethod FontSmoothing READ GetFontSmoothing WRITE SetFontSmoothing)
    Q_PROPERTY(bool HideSelection READ GetHideSelection WRITE SetHideSelection)
    Q_PROPERTY(TSynCustomHighlighter* Highlighter READ GetHighlighter WRITE SetHighlighter)
    Q_PROPERTY(SynEditTypes::TSynEditCaretType InsertCaret READ GetInsertCaret WRITE SetInsertCaret)
    Q_PROPERTY(bool InsertMode READ GetInsertMode WRITE SetInsertMode)
    Q_PROPERTY(int MaxScrollWidth READ GetMaxScrollWidth WRITE SetMaxScrollWidth)
    Q_PROPERTY(int MaxUndo READ GetMaxUndo WRITE SetMaxUndo)
    Q_PROPERTY(SynEditTypes::TSynEditorOptions Options READ GetOptions WRITE SetOptions)
    Q_PROPERTY(SynEditTypes::TSynEditCaretType OverwriteCaret READ GetOverwriteCaret WRITE SetOverwriteCaret)
    Q_PROPERTY(bool ReadOnly READ GetReadOnly WRITE SetReadOnly)
    Q_PROPERTY(int RightEdge READ GetRightEdge WRITE SetRightEdge)
    Q_PROPERTY(TColor RightEdgeColor READ GetRightEdgeColor WRITE SetRightEdgeColor)
    Q_PROPERTY(ControlTypes::TScrollStyle ScrollBars READ GetScrollBars WRITE SetScrollBars)
    Q_PROPERTY(TColor ScrollHintColor READ GetScrollHintColor WRITE SetScrollHintColor)
    Q_PROPERTY(SynEditTypes::TScrollHintFormat ScrollHintFormat READ GetScrollHintFormat WRITE SetScrollHintFormat)
    Q_PROPERTY(SynSelectionModes::TSynSelectionMode SelectionMode READ GetSelectionMode WRITE SetSelectionMode)
    Q_PROPERTY(int TabWidth READ GetTabWidth WRITE SetTabWidth)
    Q_PROPERTY(bool WantReturns READ GetWantReturns WRITE SetWantReturns)
    Q_PROPERTY(bool WantTabs READ GetWantTabs WRITE SetWantTabs)
    Q_PROPERTY(bool WordWrap READ GetWordWrap WRITE SetWordWrap)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(TNotifyEvent OnDblClick MEMBER OnDblClick)
    Q_PROPERTY(TStatusChangeEvent OnStatusChange MEMBER OnStatusChange)
    Q_PROPERTY(TDropFilesEvent OnDropFiles MEMBER OnDropFiles)
public:
    using TCustomSynEdit::TCustomSynEdit;
};

/// An editor that takes the place of a plain memo. The program's text commands look for this class.
class TSynMemo : public TSynEdit {
    Q_OBJECT
public:
    using TSynEdit::TSynEdit;
};
