#pragma once

// What the tools' windows are put together from. A new control belongs to the layout that takes it, and its handler
// runs inside Guard. A field's object name is its caption.

#include <QLineEdit>

#include <functional>
#include <variant>

class QAbstractButton;
class QBoxLayout;
class QMenu;
class QPlainTextEdit;

using THandler = std::function<void()>;

/// The room that is left over in a row or column.
struct TStretch {};
/// A text stands for a label, which belongs to the control after it.
using TLayoutItem = std::variant<QWidget*, QLayout*, const char*, TStretch>;

QBoxLayout* Row(std::initializer_list<TLayoutItem> items);
QBoxLayout* Column(std::initializer_list<TLayoutItem> items);
/// Lines of labels and controls that stand in columns.
QLayout* Table(std::initializer_list<std::initializer_list<TLayoutItem>> lines);
QWidget* Group(const QString& title, QLayout* content);
/// For controls of one group: Tab goes through them in this order, not line by line.
void SetTabOrder(std::initializer_list<QWidget*> controls);
/// Without a frame or margins, to hide or switch off several controls at once.
QWidget* Panel(QLayout* content);
/// With margins, for a tab.
QWidget* Page(QLayout* content);

QAbstractButton* NewButton(const QString& caption, THandler onClick);
/// The "..." beside a path.
QAbstractButton* NewBrowseButton(const QString& name, THandler onClick);
QAbstractButton* NewPictureButton(const QString& picture, const QString& hint, THandler onClick);
void AddCommand(QMenu& menu, const QString& caption, THandler onTriggered);
/// For the lines of a log or another program.
QPlainTextEdit* NewOutputBox();

/// Moves the focus to the button. False when a field refuses to let it go.
bool TakeFocus(QAbstractButton& button);

/// A field that can check its text when the user leaves it. One with a width of its own holds a number or a code, which
/// is typed anew: it is selected when the user enters the field or first clicks there, and the next click sets the
/// cursor.
class TEditField : public QLineEdit {
public:
    explicit TEditField(const QString& text = {}) : QLineEdit(text) {}

    /// Answers the complaint about the text, which it may also correct; empty for a good one. After a complaint the
    /// field keeps the focus.
    std::function<QString()> OnExit;

    /// Takes nothing but that many digits, and is as wide as they are.
    TEditField* ForDigits(int count);
    TEditField* WithWidth(int characters);

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    /// Until the first click since the user has entered it, whatever was typed before.
    bool FSelectsAtClick = false;
    /// In a field with a mask, until the button is released: a hand that trembles meanwhile selects less.
    bool FWasDoubleClicked = false;
};
