#include "lumbra/ui/editor/AutoComplete.h"

#include "lumbra/ui/editor/text/Characters.h"
#include "lumbra/ui/settings/DefaultCodeTemplates.h"
#include "platform/rtl/Guard.h"

#include <QCoreApplication>
#include <QMenu>
#include <QRegularExpression>

namespace {

const TSynEditKeyStroke ExpandKey{ecAutoCompletion, Qt::ControlModifier | Qt::Key_J};

void Expand(TCustomSynEdit& editor, TLineSpan shortcut, QString body)
{
    static const QRegularExpression singleBar(R"((?<!\|)\|(?!\|))");
    const QString& line = editor.GetLines().Line(shortcut.Line);
    body.replace(u'\n', LineBreakText(editor.GetLines().NewBreakAt(shortcut.Line)).toString() +
                            line.left(LeadingBlankCount(line)));
    const qsizetype bar = body.indexOf(singleBar);
    const TBufferCoord caret = EndOfFragment(shortcut.Begin(), ToFragment(bar < 0 ? body : body.left(bar)));
    editor.InUndoBlock([&] {
        editor.ReplaceText(shortcut.Begin(), shortcut.End(), bar < 0 ? body : body.remove(bar, 1));
        editor.SetCaretXY(caret);
    });
}

void OfferChoice(TCustomSynEdit& editor, TLineSpan shortcut, const std::vector<TCodeTemplate>& templates)
{
    auto* menu = new QMenu(&editor);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const qint64 revision = editor.GetDocument().GetRevision();
    for (const TCodeTemplate& choice : templates) {
        const QAction* action = menu->addAction(QString(choice.Description).replace("&", "&&"));
        ConnectGuarded(action, &QAction::triggered, &editor, [&editor, shortcut, revision, body = choice.Body] {
            if (editor.GetDocument().GetRevision() == revision)
                Expand(editor, shortcut, body);
        });
    }
    menu->popup(editor.viewport()->mapToGlobal(editor.GetView().CaretRect().bottomLeft()));
    menu->setActiveAction(menu->actions().first());
}

} // namespace

std::vector<TCodeTemplate> ParseCodeTemplates(const QString& text)
{
    static const QRegularExpression header(R"(^\[\s*([^\s|\]]+)\s*\|\s*(.*)\]\s*$)");
    std::vector<TCodeTemplate> templates;
    for (const TTextLine& line : ToFragment(text)) {
        if (const QRegularExpressionMatch match = header.match(line.Text); match.hasMatch())
            templates.push_back({match.captured(1), match.captured(2).trimmed(), {}});
        else if (!templates.empty())
            templates.back().Body += line.Text + u'\n';
    }
    for (TCodeTemplate& entry : templates)
        entry.Body.chop(entry.Body.endsWith("\n\n") ? 2 : 1);
    return templates;
}

void TAutoComplete::SetText(const QString& value)
{
    FText = value;
    FTemplates = ParseCodeTemplates(value);
}

void TAutoComplete::AddEditor(TCustomSynEdit& editor)
{
    editor.RegisterCommandHandler({this, &TAutoComplete::EditorCommand});
    editor.GetKeystrokes().Add(ExpandKey);
}

void TAutoComplete::RemoveEditor(TCustomSynEdit& editor)
{
    editor.UnregisterCommandHandler({this, &TAutoComplete::EditorCommand});
    editor.GetKeystrokes().Remove(ExpandKey);
}

void TAutoComplete::EditorCommand(QObject* sender, TCommandPhase phase, TCommandCall& call, bool& handled)
{
    TCustomSynEdit& editor = *CheckedCast<TCustomSynEdit>(sender);
    if (call.Command != ecAutoCompletion || phase != TCommandPhase::Before || !FEnabled || editor.GetReadOnly())
        return;
    handled = true;

    TLineSpan shortcut = editor.GetWords().WordAround(editor.GetCaretXY());
    shortcut.To = std::min(shortcut.To, editor.GetCaretX());
    std::vector<TCodeTemplate> matches;
    std::ranges::copy_if(FTemplates, std::back_inserter(matches), [&](const TCodeTemplate& entry) {
        return entry.Shortcut.compare(editor.GetLines().View(shortcut), Qt::CaseInsensitive) == 0;
    });
    if (matches.size() == 1)
        Expand(editor, shortcut, matches.front().Body);
    else if (!matches.empty())
        OfferChoice(editor, shortcut, matches);
}

TAutoComplete& GetAutoComplete()
{
    static QPointer<TAutoComplete> instance;
    if (!instance) {
        instance = new TAutoComplete(QCoreApplication::instance());
        instance->SetText(DefaultCodeTemplates());
    }
    return *instance;
}
