#pragma once

#include "lumbra/ui/editor/SynEdit.h"

struct TCodeTemplate {
    QString Shortcut;
    QString Description;
    /// Lines are joined with LF. The first "|" that stands alone marks the caret; "||" is SQL.
    QString Body;
};

/// Each template begins with a line "[shortcut | description]" and ends at the next such line,
/// without the empty line in front of that.
std::vector<TCodeTemplate> ParseCodeTemplates(const QString& text);

/// Replaces the shortcut in front of the caret with its template when Ctrl+J is pressed. If several
/// templates have that shortcut, a menu at the caret offers them. Editors may end without being
/// removed. Main thread only.
class TAutoComplete : public TComponent {
    Q_OBJECT
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)
    Q_PROPERTY(QString Text READ GetText WRITE SetText)
public:
    using TComponent::TComponent;

    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value) { FEnabled = value; }
    QString GetText() const { return FText; }
    void SetText(const QString& value);

    void AddEditor(TCustomSynEdit& editor);
    void RemoveEditor(TCustomSynEdit& editor);

private:
    void EditorCommand(QObject* sender, TCommandPhase phase, TCommandCall& call, bool& handled);

    bool FEnabled = true;
    QString FText;
    std::vector<TCodeTemplate> FTemplates;
};

/// The one that serves all SQL editors. It starts with the built-in templates and lives as long as
/// the application.
TAutoComplete& GetAutoComplete();
