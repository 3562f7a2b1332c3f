#include "lumbra/shell/commands/TextCommands.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/ui/editor/SynEdit.h"
#include "lumbra/ui/settings/Settings.h"

#include <QLineEdit>
#include <QPlainTextEdit>

namespace {

constexpr int SmallestFont = 4;
constexpr int LargestFont = 30;
constexpr QStringView CommentMark = u"--";

void ToggleComment(TCustomSynEdit& editor)
{
    const bool hadSelection = editor.GetSelAvail();
    const int first = hadSelection ? editor.GetBlockBegin().Line : editor.GetCaretY();
    const int last = hadSelection ? editor.GetSelection().LastLine() : first;
    const TSynEditStringList& lines = editor.GetLines();
    const bool remove = lines.Line(first).startsWith(CommentMark);
    editor.InUndoBlock([&] {
        for (int line = first; line <= last; ++line) {
            if (!remove)
                editor.ReplaceText({1, line}, {1, line}, CommentMark.toString());
            else if (lines.Line(line).startsWith(CommentMark))
                editor.ReplaceText({1, line}, {1 + int(CommentMark.size()), line}, {});
        }
        const TBufferCoord end{int(lines.Line(last).size()) + 1, last};
        if (hadSelection)
            editor.SetCaretAndSelection(end, {1, first}, end);
        else
            editor.SetCaretXY({1, first + 1});
    });
}

void DeleteInMemo(QPlainTextEdit& memo)
{
    memo.textCursor().removeSelectedText();
}

void DeleteInLine(QLineEdit& line)
{
    line.insert({});
}

enum class TEffect { Reads, Changes };

/// What one command does in each kind of control.
struct TTextCommand {
    const char* ActionName;
    TEffect Effect;
    std::function<void(TCustomSynEdit&)> InEditor;
    std::function<void(QPlainTextEdit&)> InMemo = {};
    std::function<void(QLineEdit&)> InLine = {};

    void Run(QWidget* control) const
    {
        const bool reads = Effect == TEffect::Reads;
        if (auto* editor = qobject_cast<TCustomSynEdit*>(control); editor && (reads || !editor->GetReadOnly()))
            InEditor(*editor);
        else if (auto* memo = qobject_cast<QPlainTextEdit*>(control); memo && InMemo && (reads || !memo->isReadOnly()))
            InMemo(*memo);
        else if (auto* line = qobject_cast<QLineEdit*>(control); line && InLine && (reads || !line->isReadOnly()))
            InLine(*line);
    }
};

} // namespace

TTextCommands::TTextCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    using enum TEffect;
    const TTextCommand commands[] = {
        {"acCutText", Changes, &TCustomSynEdit::CutToClipboard, &QPlainTextEdit::cut, &QLineEdit::cut},
        {"acCopyText", Reads, &TCustomSynEdit::CopyToClipboard, &QPlainTextEdit::copy, &QLineEdit::copy},
        {"acPasteText", Changes, &TCustomSynEdit::PasteFromClipboard, &QPlainTextEdit::paste, &QLineEdit::paste},
        {"acSelectAllText", Reads, &TCustomSynEdit::SelectAll, &QPlainTextEdit::selectAll, &QLineEdit::selectAll},
        {"acDeleteText", Changes, &TCustomSynEdit::ClearSelection, DeleteInMemo, DeleteInLine},
        {"acClearText", Changes, &TCustomSynEdit::ClearAll},
        {"acCommentText", Changes, ToggleComment},
    };
    for (const TTextCommand& command : commands)
        Answer(command.ActionName, [&main, command] { command.Run(main.GetActiveControl()); });
    Answer("acIncreaseFontSize", [this] { ChangeFontSizes(+1); });
    Answer("acDecreaseFontSize", [this] { ChangeFontSizes(-1); });
}

void TTextCommands::ChangeFontSizes(int points)
{
    const TLumbraSettings& settings = FMain.Settings();
    for (TFont* font : {settings.GetApplicationFont(), settings.GetMenuFont(), settings.GetEditorFont()}) {
        if (points > 0 ? font->GetSize() < LargestFont : font->GetSize() > SmallestFont)
            font->SetSize(font->GetSize() + points);
    }
}
