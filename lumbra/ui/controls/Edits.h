#pragma once

// Controls that take text and numbers. OnChange is raised by every change, also by one from code.

#include "platform/rtl/StringList.h"
#include "platform/ui/Control.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>

/// A one-line edit. Unlike Qt's, it never cuts a long value.
class TZentEdit : public TControl<QLineEdit> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Text READ text WRITE setText)
    Q_PROPERTY(bool ReadOnly READ isReadOnly WRITE setReadOnly)
    Q_PROPERTY(TColor Color READ GetColor WRITE SetColor)
    Q_PROPERTY(ControlTypes::TBorderStyle BorderStyle MEMBER BorderStyle)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    explicit TZentEdit(QWidget* parent = nullptr);

    TNotifyEvent OnChange;
    /// Only kept: the look decides about borders.
    TBorderStyle BorderStyle = bsSingle;

    TColor GetColor() const { return FColor; }
    void SetColor(TColor value);

private:
    TColor FColor = clWindow;
};

class TZentSpinEdit : public TControl<QSpinBox> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(int Value READ value WRITE setValue)
    Q_PROPERTY(int Min READ minimum WRITE setMinimum)
    Q_PROPERTY(int Max READ maximum WRITE setMaximum)
    Q_PROPERTY(bool ReadOnly READ isReadOnly WRITE setReadOnly)
    Q_PROPERTY(TColor Color READ GetColor WRITE SetColor)
    Q_PROPERTY(ControlTypes::TBorderStyle BorderStyle READ GetBorderStyle WRITE SetBorderStyle)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    /// Takes any integer until Min and Max are set.
    explicit TZentSpinEdit(QWidget* parent = nullptr);

    TNotifyEvent OnChange;

    TColor GetColor() const { return FColor; }
    void SetColor(TColor value);
    TBorderStyle GetBorderStyle() const { return hasFrame() ? bsSingle : bsNone; }
    void SetBorderStyle(TBorderStyle value) { setFrame(value == bsSingle); }

private:
    TColor FColor = clWindow;
};

/// Several lines of plain text.
class TZentMemo : public TControl<QPlainTextEdit> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Text READ GetText WRITE SetText)
    Q_PROPERTY(TStringList* Lines READ GetLines)
    Q_PROPERTY(int TabWidth READ GetTabWidth WRITE SetTabWidth)
    Q_PROPERTY(bool WordWrap READ GetWordWrap WRITE SetWordWrap)
    Q_PROPERTY(bool ReadOnly READ isReadOnly WRITE setReadOnly)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    explicit TZentMemo(QWidget* parent = nullptr);

    TNotifyEvent OnChange;

    /// What the user has not touched comes back exactly as it was set, whatever its line breaks are.
    QString GetText() const;
    void SetText(const QString& value);
    /// What is to be stored: GetText without the line breaks that the user has put behind it.
    QString GetValue() const;
    /// The text as it is now; changing these lines changes the memo.
    TStringList* GetLines();
    /// Fixed. The property exists so that a memo takes the bindings of an editor.
    int GetTabWidth() const { return 2; }
    void SetTabWidth(int) {}
    bool GetWordWrap() const { return lineWrapMode() != NoWrap; }
    void SetWordWrap(bool value) { setLineWrapMode(value ? WidgetWidth : NoWrap); }

protected:
    void insertFromMimeData(const QMimeData* source) override;

private:
    void LinesChanged(QObject* sender);
    void TextChanged();

    TStringList FLines;
    QString FTextOfLines;
    QString FAssignedText;
    bool FAssigning = false;
    bool FEdited = false;
};

/// On the keypad too.
bool IsEnter(const QKeyEvent& key);

/// A memo whose web and mail addresses can be clicked. Enter begins a line in it, whatever is held with it, as each
/// spreadsheet has a key of its own for that; and it does so behind what is selected, of which it wipes out nothing.
class TZentRichEdit : public TZentMemo {
    Q_OBJECT
public:
    explicit TZentRichEdit(QWidget* parent = nullptr);

    /// Column and line, both from 0. A surrogate pair or a letter with its accents is one column.
    QPoint CharCaretPos() const;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
};
