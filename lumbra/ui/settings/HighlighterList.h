#pragma once

#include "lumbra/core/objects/Collections.h"
#include "lumbra/core/objects/JSONSerializer.h"
#include "lumbra/ui/highlighters/Highlighter.h"

/// The saved colours of highlighters: for each language one for light backgrounds and one for dark ones.
/// Owns its highlighters. Main thread only.
class TZentSyntaxHighlighterList : public TZentObjectList<TSynCustomHighlighter>, public IJSONObjectSerializer {
    Q_OBJECT
    Q_INTERFACES(IJSONObjectSerializer)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    Q_INVOKABLE TZentSyntaxHighlighterList() = default;

    /// The list has been replaced as a whole.
    TNotifyEvent OnChange;

    void Assign(const TZentSyntaxHighlighterList& source);
    void CopyProperties(const QObject* source) override;

    /// Both ignore case, and answer null when there is none.
    TSynCustomHighlighter* Find(const QString& languageName, bool isDarkSchema) const;
    TSynCustomHighlighter* Find(const QString& displayName) const;

    TJSONValue ToJSON(TJSONAllocator& allocator) const override;
    /// Leaves out, with a line in the log, what is no highlighter of this program.
    void FromJSON(const TJSONValue& value) override;
};

/// The copy of the `Highlighters` setting that editors read. It lives as long as the application.
TZentSyntaxHighlighterList& GlobalHighlighters();

/// Replaces the list's content by the light and the dark SQL highlighter.
void AddDefaultHighlighters(TZentSyntaxHighlighterList& list);
/// The destination must be of the source's class or a derived one.
void CopyHighlighter(const TSynCustomHighlighter& source, TSynCustomHighlighter& destination);

bool IsDarkHighlighter(const TSynCustomHighlighter& highlighter);
/// "SQL", or "SQL Dark".
QString GetHighlighterDisplayName(const TSynCustomHighlighter& highlighter);

/// All text becomes black or white, whichever can be read on that background.
void SetHighlighterColors(TSynCustomHighlighter& highlighter, TColor background);
void SetHighlighterBackground(TSynCustomHighlighter& highlighter, TColor background);
/// Gives the highlighter the saved look that suits the background, on exactly that background.
void ApplyThemeColor(TSynCustomHighlighter& highlighter, TColor background);
