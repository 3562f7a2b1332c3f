#pragma once

#include "platform/rtl/Component.h"
#include "platform/rtl/Observers.h"
#include "platform/ui/Font.h"

#include <memory>
#include <optional>
#include <vector>

/// What a highlighter carries from the end of one line to the start of the next.
using TSynRange = quint8;

/// Control characters, the blank and the signs that end a word in any language; not the underscore.
bool IsPunctuation(QChar c);

/// How one kind of token looks. `clNone` leaves a colour to the editor. Its highlighter owns it.
class TSynHighlighterAttributes : public TObject {
    Q_OBJECT
    Q_PROPERTY(TColor Background READ GetBackground WRITE SetBackground)
    Q_PROPERTY(TColor Foreground READ GetForeground WRITE SetForeground)
    Q_PROPERTY(Fonts::TFontStyles Style READ GetStyle WRITE SetStyle)
public:
    Q_INVOKABLE TSynHighlighterAttributes() = default;
    TSynHighlighterAttributes(QString name, TFontStyles style);

    TNotifyEvent OnChange;

    /// Takes colours and style; the name stays.
    void Assign(const TSynHighlighterAttributes& source) { Change(source.FLook); }

    QString GetName() const { return FName; }
    TColor GetBackground() const { return FLook.Background; }
    void SetBackground(TColor value) { Change({value, FLook.Foreground, FLook.Style}); }
    TColor GetForeground() const { return FLook.Foreground; }
    void SetForeground(TColor value) { Change({FLook.Background, value, FLook.Style}); }
    TFontStyles GetStyle() const { return FLook.Style; }
    void SetStyle(TFontStyles value) { Change({FLook.Background, FLook.Foreground, value}); }

private:
    struct TLook {
        TColor Background = clNone;
        TColor Foreground = clNone;
        TFontStyles Style;

        bool operator==(const TLook&) const = default;
    };

    void Change(const TLook& look);

    QString FName;
    TLook FLook;
};

/// The attributes that every language has.
enum class TDefaultAttribute { Comment, Identifier, Keyword, String, Whitespace, Symbol };

/// `Looks` only needs a repaint; after `Syntax` the states at the ends of lines are out of date too.
enum class THighlighterChange { Looks, Syntax };
using THighlighterChangeEvent = TMethodOf<THighlighterChange>;

/// Cuts a text into tokens, one line at a time, and says how each looks:
///
///     SetRange(rangeOfTheLineAbove);
///     for (SetLine(line); !GetEol(); Next())
///         Draw(GetToken(), GetTokenAttribute());
///
/// Editors share a highlighter without owning it. Main thread only.
class TSynCustomHighlighter : public TComponent {
    Q_OBJECT
    Q_PROPERTY(QString DefaultFilter READ GetDefaultFilter WRITE SetDefaultFilter)
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)
public:
    using TComponent::TComponent;

    virtual QString GetLanguageName() const = 0;
    virtual QString GetFriendlyLanguageName() const = 0;
    virtual QString GetSampleSource() const = 0;
    QString GetDefaultFilter() const { return FDefaultFilter; }
    void SetDefaultFilter(const QString& value) { FDefaultFilter = value; }
    /// Editors show the text of a disabled highlighter in their own colours.
    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value);

    /// Takes the attributes of the same names, with one notice for all.
    virtual void Assign(const TSynCustomHighlighter& source);
    int GetAttrCount() const { return int(FAttributes.size()); }
    TSynHighlighterAttributes* GetAttribute(int index) const;
    virtual TSynHighlighterAttributes* GetDefaultAttribute(TDefaultAttribute which) const = 0;

    void HookAttrChangeEvent(const THighlighterChangeEvent& handler) { FObservers.Add(handler); }
    void UnhookAttrChangeEvent(const THighlighterChangeEvent& handler) { FObservers.Remove(handler); }
    /// All changes that `changes` makes are announced once.
    void Update(const std::function<void()>& changes);

    virtual bool IsIdentChar(QChar c) const = 0;
    bool IsWordBreakChar(QChar c) const { return IsPunctuation(c) && !IsIdentChar(c); }

    /// Goes to the first token of `line`.
    void SetLine(const QString& line);
    virtual void Next() = 0;
    void NextToEol();
    bool GetEol() const { return FRun > FLine.size(); }
    /// Where the token starts and ends, counted from 0.
    int GetTokenPos() const { return FTokenPos; }
    int GetTokenEnd() const { return FRun; }
    QStringView GetToken() const { return QStringView(FLine).mid(FTokenPos, FRun - FTokenPos); }
    virtual int GetTokenKind() const = 0;
    /// Null at the end of the line.
    virtual TSynHighlighterAttributes* GetTokenAttribute() const = 0;

    TSynRange GetRange() const { return FRange; }
    void SetRange(TSynRange value) { FRange = value; }
    void ResetRange() { FRange = 0; }

protected:
    TSynHighlighterAttributes* AddAttribute(const QString& name, TFontStyles style);
    void Changed(THighlighterChange change);

    QString FLine;
    int FTokenPos = 0;
    /// Behind the token; one behind the line for the token that ends it.
    int FRun = 0;
    TSynRange FRange = 0;

private:
    std::vector<std::unique_ptr<TSynHighlighterAttributes>> FAttributes;
    TObserverList<THighlighterChangeEvent> FObservers;
    QString FDefaultFilter;
    bool FEnabled = true;
    bool FUpdating = false;
    std::optional<THighlighterChange> FPendingChange;
};
