#include "lumbra/views/completion/CompletionProposal.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/editor/SynEdit.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/WindowMessages.h"

#include <QAbstractItemView>

using Completion::TCaretContext;
using Completion::TPriority;
using Completion::TProposalItem;

namespace {

constexpr QKeyCombination InvokeKey = Qt::ControlModifier | Qt::Key_Space;
constexpr QStringView WordEnds = u" .,()";
/// Classifying more than this before the caret would hold up the typing at each pause.
constexpr qsizetype LongestUnasked = 100'000;

bool ContinuesName(const TCommandCall& call)
{
    if (const QString* composed = call.Command == ecImeStr ? std::get_if<QString>(&call.Data) : nullptr)
        return !composed->isEmpty() && Completion::IsWordCharacter(composed->back());
    return call.Command == ecChar && (Completion::IsWordCharacter(call.Char) || call.Char == u'.');
}

} // namespace

TCompletionProposal::TCompletionProposal() : FEnabled(true), FAutoInvoke(true), FTimerInterval(1000)
{
    FTimer.setSingleShot(true);
    ConnectGuarded(&FTimer, &QTimer::timeout, this, [this] {
        if (FEditor->hasFocus() && !IsInsideCommand())
            Invoke(TInvocation::ByTimer);
    });
    FPopup.OnClick = {this, [this] { TakeSelected(); }};
}

void TCompletionProposal::AddEditor(TCustomSynEdit& editor)
{
    TSynEditKbdHandler& input = editor.GetKbdHandler();
    input.KeyDown.Add({this, &TCompletionProposal::EditorKeyDown});
    input.KeyPress.Add({this, &TCompletionProposal::EditorKeyPress});
    input.MouseDown.Add({this, [this](QObject*, const QMouseEvent&) { FTimer.stop(); }});
    editor.RegisterCommandHandler({this, &TCompletionProposal::EditorCommand});
}

void TCompletionProposal::SetEditor(TCustomSynEdit* editor)
{
    if (std::exchange(FEditor, editor) == editor)
        return;
    Dismiss();
    FPopup.setWidget(editor);
    FEditorEnd.Watch(editor, [this] { SetEditor(nullptr); });
}

void TCompletionProposal::Dismiss()
{
    FTimer.stop();
    FPopup.Close();
}

TCaretContext TCompletionProposal::CaretContext() const
{
    const TSynEditStringList& lines = FEditor->GetLines();
    return TCaretContext::At(FEditor->GetText(), lines.IndexOf(lines.Clamp(FEditor->GetCaretXY())));
}

void TCompletionProposal::Invoke(TInvocation invocation)
{
    FTimer.stop();
    if (!FEnabled || FEditor->GetReadOnly())
        return;
    const TCaretContext context = CaretContext();
    if (invocation == TInvocation::ByTimer && (context.InLiteralOrComment || context.Before.size() > LongestUnasked))
        return;
    try {
        FPopup.SetItems(Completion::BuildProposals(context, *this, this));
    } catch (const Exception&) {
        // A locked file is no reason to interrupt the typing with a message.
        TLogging::LogFailure("TCompletionProposal.Invoke", std::current_exception());
        return FPopup.Close();
    }
    FSQLBefore = context.Before;
    FPopup.popup()->setFont(FFont.ToQFont());
    using enum TProposalPopup::TSelection;
    ShowMatches(context, invocation == TInvocation::ByUser ? Best : None);
}

void TCompletionProposal::ShowMatches(const TCaretContext& context, TProposalPopup::TSelection selection)
{
    const TBufferCoord wordStart{FEditor->GetCaretX() - int(context.Word.size()), FEditor->GetCaretY()};
    const QPoint corner = FEditor->RowColumnToPixels(FEditor->BufferToDisplayPos(wordStart));
    const QRect place(FEditor->viewport()->mapToParent(corner), QSize(1, FEditor->GetLineHeight() + 2));
    FPopup.Show(*FEditor, place, context.Input(), selection);
}

bool TCompletionProposal::TakeSelected()
{
    const std::optional<Completion::TProposalItem> item = FPopup.SelectedItem();
    FPopup.Close();
    if (!item || !FEditor)
        return false;
    const TBufferCoord caret = FEditor->GetLines().Clamp(FEditor->GetCaretXY());
    const TCaretContext context = CaretContext();
    const TBufferCoord wordStart{caret.Char - int(context.Word.size()), caret.Line};
    const TBufferCoord wordEnd{caret.Char + int(context.RestOfQuotedName().size()), caret.Line};
    FEditor->InUndoBlock([&] { FEditor->ReplaceText(wordStart, wordEnd, item->InsertText); });
    return true;
}

void TCompletionProposal::EditorKeyDown(QObject* sender, QKeyCombination& key)
{
    SetEditor(CheckedCast<TCustomSynEdit>(sender));
    bool handled = false;
    if (key == InvokeKey) {
        Invoke(TInvocation::ByUser);
        handled = FEnabled;
    } else if (key.key() == Qt::Key_Escape) {
        FTimer.stop();
        handled = FPopup.IsOpen();
        FPopup.Close();
    } else if (FPopup.IsOpen()) {
        handled = key.key() == Qt::Key_Return || key.key() == Qt::Key_Tab ? TakeSelected() : FPopup.MoveSelection(key);
    }
    if (handled)
        key = Qt::Key_unknown;
}

void TCompletionProposal::EditorKeyPress(QObject*, QChar& character)
{
    if (!FPopup.IsOpen() || !WordEnds.contains(character))
        return;
    const TCaretContext context = CaretContext();
    // Inside an open quote these characters belong to the name.
    if (context.Input().size() != context.Word.size())
        return;
    // Whoever types ON UPDATE is not helped by ON DELETE behind the first word.
    const TProposalItem& first = FPopup.ShownItems().first();
    const bool isInsidePhrase = first.Priority == TPriority::Word && FPopup.SelectedItem() == first &&
                                first.Name.startsWith(context.Word + character, Qt::CaseInsensitive);
    if (!isInsidePhrase)
        TakeSelected();
}

/// The popup follows its word, and closes when the caret leaves that.
void TCompletionProposal::EditorCommand(QObject* sender, TCommandPhase phase, TCommandCall& call, bool&)
{
    if (phase != TCommandPhase::After || sender != FEditor || call.Command == ecGotFocus || call.Command == ecLostFocus)
        return;
    FTimer.stop();
    if (FPopup.IsOpen()) {
        using enum TProposalPopup::TSelection;
        if (const TCaretContext context = CaretContext(); context.Before == FSQLBefore)
            ShowMatches(context, FPopup.SelectedItem() ? Best : None);
        else
            FPopup.Close();
    }
    if (ContinuesName(call) && FEnabled && FAutoInvoke && !FPopup.IsOpen())
        FTimer.start(FTimerInterval);
}

TCompletionProposal& GetCompletionProposal()
{
    return *CheckedCast<TCompletionProposal>(GetService<ICompletionProposal>().get());
}
