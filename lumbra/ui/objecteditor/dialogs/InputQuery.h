#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/ui/objecteditor/Context.h"

// The program's prompt for a text: an object editor over an object with one property. Main thread only.

enum class TInputStyle { OneLine, Multiline, MultilineWithGutter };
/// Whether OK can be pressed while the answer equals the value that was passed in.
enum class TSameValue { Refuse, Accept };

/// The answer of a prompt.
/// It lives for one call of InputQuery.
class TInputQuery : public TNotifyPropertyChanged {
    Q_OBJECT
    PUBLISHED(QString, Value)
public:
    Q_INVOKABLE TInputQuery() = default;
};

/// A form remembers its size under the class that it edits, and that for many lines doesn't suit one.
class TMultilineInputQuery : public TInputQuery {
    Q_OBJECT
public:
    Q_INVOKABLE TMultilineInputQuery() = default;
};

/// The form of a prompt.
/// Its one row comes from the context, which knows the question.
class TInputQueryViewModel : public TObjectViewModel {
public:
    TInputQueryViewModel() : TObjectViewModel(TClass::Of<TInputQuery>()) { ShowApplyButton = false; }
};

/// One question.
/// The form opens with DefaultValue, whatever the object holds.
class TInputQueryContext : public TObjectEditorContext {
public:
    QString DefaultValue;
    QString Caption;
    QString Prompt;
    bool ShowGutter = false;
    bool Multiline = false;

    std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass) override;
    void SetDefault(QObject* source) override;
};

/// Proposes `defaultValue`. True after OK, and only then `value` changes. Line breaks behind the
/// last line are dropped.
bool InputQuery(const QString& caption, const QString& prompt, QString& value, TInputStyle style, TSameValue sameValue,
                const QString& defaultValue);
/// Asks for another text than `defaultValue`, which `value` holds after Cancel.
bool InputQuery(const QString& caption, const QString& prompt, const QString& defaultValue, QString& value,
                TInputStyle style = TInputStyle::OneLine);
