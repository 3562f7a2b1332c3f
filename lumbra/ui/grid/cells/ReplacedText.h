#pragma once

#include <QSet>
#include <QString>

class QEvent;
class QLineEdit;
class TField;

/// Asks before a cell loses a text to which other programs would have added what was typed. Each question comes until
/// the user has said that he means it so. One for a grid.
class TReplacedText {
public:
    void Begin() { FWay = TWay::Changed; }
    /// An event that the editor is about to take. `isOpen` unless it has opened the editor itself.
    void Watch(const QLineEdit& editor, const QEvent& event, bool isOpen);
    struct TAnswer {
        QString Text;
        /// Otherwise the user stays in the cell.
        bool IsFinal = true;
    };
    /// `isAmongNotes` where what is typed on other texts of the column is added to them.
    TAnswer Ask(const TField& field, const QString& former, const QString& typed, bool isAmongNotes);

private:
    enum class TWay { Changed, TypedOver, Emptied };

    TAnswer AskAboutShorter(const QString& former, const QString& typed);
    TAnswer AskAboutNote(const QString& column, const QString& former, const QString& typed);

    TWay FWay = TWay::Changed;
    /// In which the user replaces short notes.
    QSet<QString> FReplacedColumns;
    /// And has added to one.
    bool FAddsToNotes = false;
    bool FEmptiesCells = false;
};
