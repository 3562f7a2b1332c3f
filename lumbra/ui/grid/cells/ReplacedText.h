#pragma once

#include "platform/ui/ControlTypes.h"

#include <QMap>
#include <QSet>
#include <QString>

#include <functional>
#include <optional>

class QEvent;
class QLineEdit;
class TField;

/// "Cancel" leaves both as they are.
TModalResult AskWhetherToAdd(const QString& former, const QString& typed);
QString WithAddition(const QString& former, const QString& typed);

/// Asks before a cell loses a text to which other programs would have added what was typed, or keeps one that they
/// would have replaced. One for a grid.
class TReplacedText {
public:
    struct TAnswer {
        QString Text;
        /// Otherwise the user stays in the cell.
        bool IsFinal = true;
    };

    /// Why the user may take the cell for another one.
    enum class TDoubt { None, IsElsewhere, IsFound };

    /// An editor has been opened.
    void Begin() { FWay = TWay::Changed; }
    /// An event that the editor is about to take. `isOpen` unless it has opened the editor itself.
    void Watch(const QLineEdit& editor, const QEvent& event, bool isOpen);
    /// What is typed is added to the text, and the user hasn't said so.
    void AddToText() { FWay = TWay::Added; }
    /// Whoever goes from cell to cell by keys does the same in each, but a click begins anew.
    void Clicked() { FSaid.clear(); }
    /// `getTexts` reads some of the column's texts, and is asked last.
    TAnswer Ask(const TField& field, const QString& former, const QString& typed,
                const std::function<QStringList()>& getTexts, TDoubt doubt);

private:
    enum class TWay { Changed, Added, TypedOver, Emptied };
    /// Habits that mean something else in other programs.
    enum class THabit {
        EmptiesOpenCell,
        EmptiesClosedCell,
        ReplacesMarked,
        ReplacesNumber,
        ReplacesElsewhere,
        ReplacesFound
    };

    TAnswer AskAboutLonger(const TField& field, const QString& former, const QString& typed);
    TAnswer AskAboutReplacing(THabit habit, const QString& former, const QString& typed);
    TAnswer AskAboutNote(const TField& field, TWay way, const QString& former, const QString& typed);

    TWay FWay = TWay::Changed;
    /// The editor was open, and showed the whole text as selected.
    bool FWasOpen = false;
    /// What the user has said of a column's texts, and has gone on by keys. One that is replaced says nothing about the
    /// next.
    struct TSaid {
        bool Adds = false;
        int Replaced = 0;
    };
    QMap<std::pair<QString, TWay>, TSaid> FSaid;
    /// Those that the user has, and means.
    QSet<THabit> FHabits;
    /// Columns of long texts to which he adds, wherever he clicks.
    QSet<QString> FAdded;
    /// How often he has replaced short texts of a column that may be states as well as remarks, wherever he clicks.
    QMap<QString, int> FReplaced;
};
