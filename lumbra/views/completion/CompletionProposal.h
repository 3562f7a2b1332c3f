#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/ui/editor/Events.h"
#include "lumbra/views/completion/ProposalPopup.h"
#include "platform/ui/Font.h"

#include <QTimer>

class TCustomSynEdit;

/// The code completion of all SQL editors. Ctrl+Space opens its popup, and with AutoInvoke so does a pause behind a
/// letter or a dot. Tab, Enter and the characters that end a word take the selected item; a popup that has opened by
/// itself selects none, so it never changes what is typed. When the names cannot be had, that is logged and nothing
/// is offered. Start-up owns it; editors may end at any time. Main thread only.
class TCompletionProposal : public TNotifyPropertyChanged, public ICompletionProposal {
    Q_OBJECT
    Q_INTERFACES(ICompletionProposal)
    PUBLISHED(bool, Enabled)
    PUBLISHED(bool, AutoInvoke)
    PUBLISHED(int, TimerInterval) // in milliseconds
    Q_PROPERTY(TFont* Font READ GetFont WRITE SetFont)
public:
    TCompletionProposal();

    TFont* GetFont() { return &FFont; }
    void SetFont(TFont* value) { FFont.Assign(*value); }

    void AddEditor(TCustomSynEdit& editor);
    /// Closes the popup, and opens none for what has been typed so far.
    void Dismiss();
    const TProposalPopup& Popup() const { return FPopup; }

private:
    enum class TInvocation { ByUser, ByTimer };

    void SetEditor(TCustomSynEdit* editor);
    Completion::TCaretContext CaretContext() const;
    void Invoke(TInvocation invocation);
    void ShowMatches(const Completion::TCaretContext& context, TProposalPopup::TSelection selection);
    /// Closes the popup; false when nothing was selected.
    bool TakeSelected();

    void EditorKeyDown(QObject* sender, QKeyCombination& key);
    void EditorKeyPress(QObject* sender, QChar& character);
    void EditorCommand(QObject* sender, TCommandPhase phase, TCommandCall& call, bool& handled);

    TProposalPopup FPopup;
    TFont FFont;
    QTimer FTimer;
    /// The one that was typed into last.
    TCustomSynEdit* FEditor = nullptr;
    TEndWatch FEditorEnd;
    /// What stands before the word for which the popup is open.
    QString FSQLBefore;
};

/// Raises unless start-up has registered it.
TCompletionProposal& GetCompletionProposal();
