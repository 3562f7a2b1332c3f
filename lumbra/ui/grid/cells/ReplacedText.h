#pragma once

#include <QString>

class QEvent;
class QLineEdit;

/// Asks before a cell loses a text to which other programs would have added what was typed. Each question comes until
/// the user has said that he means it so. One for a grid.
class TReplacedText {
public:
    void Begin() { FWay = TWay::Changed; }
    /// An event that the editor is about to take. `isOpen` unless it has opened the editor itself.
    void Watch(const QLineEdit& editor, const QEvent& event, bool isOpen);
    /// What is to be written instead of the typed text. `isAmongNotes` where what is typed on other texts of the column
    /// is added to them.
    QString Ask(const QString& former, const QString& typed, bool isAmongNotes);

private:
    enum class TWay { Changed, TypedOver, Emptied };

    bool IsMeant(const QString& former, const QString& typed);

    TWay FWay = TWay::Changed;
    bool FReplacesNotes = false;
    bool FEmptiesCells = false;
};
