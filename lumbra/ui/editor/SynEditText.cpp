// The editor's text, history and clipboard.

#include "lumbra/ui/editor/SynEdit.h"

#include "lumbra/ui/editor/commands/Blocks.h"
#include "lumbra/ui/editor/commands/Clipboard.h"
#include "lumbra/ui/editor/commands/SearchRun.h"
#include "lumbra/ui/editor/text/RunThen.h"

void TCustomSynEdit::SetLineText(const QString& value)
{
    InUndoBlock([&] {
        const TBufferCoord caret = FCaret;
        ReplaceText({1, caret.Line}, GetLines().EndOfLine(caret.Line), value);
        SetCaretXY(caret);
    });
}

void TCustomSynEdit::ReplaceText(TBufferCoord begin, TBufferCoord end, const QString& text)
{
    InUndoBlock([&] { SetCaretXY(FDocument->Replace(begin, end, ToFragment(text), crInsert)); });
}

QString TCustomSynEdit::GetSelText() const
{
    return SelectedText(*this, HasOption(eoTrimTrailingSpaces) ? TShortRows::AsTheyAre : TShortRows::FilledUp);
}

void TCustomSynEdit::SetSelText(const QString& value)
{
    const TSynSelectionMode mode = GetSelAvail() ? FSelection.Mode : FSelectionMode;
    InUndoBlock([&] { TBlockEditing(*this).ReplaceSelection(ToFragment(value), mode, crInsert); });
}

void TCustomSynEdit::ClearSelection()
{
    if (!FReadOnly)
        SetSelText({});
}

void TCustomSynEdit::ClearAll()
{
    if (!FReadOnly)
        ReplaceText({1, 1}, GetLines().End(), {});
}

void TCustomSynEdit::InsertBlock(TBufferCoord begin, TBufferCoord end, const QString& text)
{
    InUndoBlock([&] {
        SetCaretState({begin, {begin, end, smColumn}});
        TBlockEditing(*this).ReplaceSelection(ToFragment(text), smColumn, crPaste);
    });
}

void TCustomSynEdit::CopyToClipboard()
{
    DoCopyToClipboard(SelectedText(*this, TShortRows::FilledUp));
}

void TCustomSynEdit::DoCopyToClipboard(const QString& text)
{
    if (!text.isEmpty())
        WriteClipboard({text, FSelection.Mode});
}

void TCustomSynEdit::CutToClipboard()
{
    if (FReadOnly)
        return;
    CopyToClipboard();
    ClearSelection();
}

bool TCustomSynEdit::CanPaste() const
{
    return !FReadOnly && ClipboardHasText();
}

void TCustomSynEdit::PasteFromClipboard()
{
    if (!CanPaste())
        return;
    const TClipboardBlock block = ReadClipboard();
    TTextFragment text = ToFragment(block.Text, GetLines().NewBreakAt(GetBlockBegin().Line));
    InUndoBlock(
        [&] { TBlockEditing(*this).ReplaceSelection(std::move(text), block.Mode.value_or(FSelectionMode), crPaste); });
}

void TCustomSynEdit::Undo()
{
    if (!CanUndo())
        return;
    Update(
        [&] { SetCaretState(*FDocument->Undo(HasOption(eoGroupUndo) ? TUndoExtent::Group : TUndoExtent::OneStep)); });
}

void TCustomSynEdit::Redo()
{
    if (!CanRedo())
        return;
    Update(
        [&] { SetCaretState(*FDocument->Redo(HasOption(eoGroupUndo) ? TUndoExtent::Group : TUndoExtent::OneStep)); });
}

void TCustomSynEdit::BeginUndoBlock()
{
    FDocument->BeginBlock(GetCaretState());
    FDocument->KeepStepApart();
}

void TCustomSynEdit::EndUndoBlock()
{
    FDocument->EndBlock(GetCaretState());
}

void TCustomSynEdit::InUndoBlock(const std::function<void()>& changes)
{
    BeginUndoBlock();
    RunThen(changes, [this] { EndUndoBlock(); });
}

void TCustomSynEdit::InUndoStep(const std::function<void()>& changes)
{
    FDocument->BeginBlock(GetCaretState());
    RunThen(changes, [this] { EndUndoBlock(); });
}

void TCustomSynEdit::HookTextBuffer(std::shared_ptr<TSynEditDocument> document)
{
    Assert(document != nullptr, "There is no document to show");
    FChainedEditor.Reset();
    ShowDocument(std::move(document));
}

void TCustomSynEdit::UnHookTextBuffer()
{
    Assert(!FChainedEditor.Subject(), "The editor shares another's text: use RemoveLinesPointer");
    ShowDocument(FOwnDocument);
}

void TCustomSynEdit::SetLinesPointer(TCustomSynEdit& other)
{
    HookTextBuffer(other.FDocument);
    FChainedEditor.Watch(&other, [this] { RemoveLinesPointer(); });
}

void TCustomSynEdit::RemoveLinesPointer()
{
    FChainedEditor.Reset();
    UnHookTextBuffer();
}

void TCustomSynEdit::ShowDocument(std::shared_ptr<TSynEditDocument> document)
{
    if (document == FDocument)
        return;
    Assert(!FDocument->IsInBlock(), "An editor cannot leave a document while that is being changed");
    Update([&] {
        document->AddObserver(*this);
        FDocument->RemoveObserver(*this);
        FDocument = std::move(document);
        TextAssigned();
    });
}

int TCustomSynEdit::SearchReplace(const QString& search, const QString& replace, TSynSearchOptions options)
{
    return TSearchRun(*this, {search, replace, options}).Run().Count;
}
