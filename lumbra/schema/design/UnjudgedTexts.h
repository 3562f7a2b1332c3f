#pragma once

#include "lumbra/schema/model/DDLCache.h"

/// What a design has done to the columns of its object. Names are bare.
struct TColumnOutcome {
    QStringList Deleted;
    /// The names that no column had before.
    QStringList NewNames;
    /// Some place has another column now.
    bool Moved = false;
    bool ChangesCount = false;
    /// The object has another name or schema, and SQLite has not carried that into other texts.
    bool LeavesItsName = false;
};

/// The views and triggers that do not compile on our connection, mostly because they call a function of the program
/// that they belong to. SQLite says nothing about these, so their words are read instead, and a doubt counts against
/// the design. Lives no longer than the reading of the schema that it is given.
class TUnjudgedTexts {
public:
    /// The first of the dependants is the designed object.
    explicit TUnjudgedTexts(const QList<const TDDLItem*>& dependants);

    /// `item` is the view `owner` or one of its triggers, and `objection` what SQLite says against it.
    void Add(const TDDLItem& item, const TDDLItem& owner, const QString& objection);
    /// Raises EDesignRefused.
    void Verify(const TColumnOutcome& outcome) const;

private:
    struct TText {
        const TDDLItem* Item;
        const TDDLItem* Owner;
        /// It lacks a column for every program, and a new one may be just that.
        bool LacksColumn;
    };

    QStringList FindSources() const;

    QList<const TDDLItem*> FDependants;
    QList<TText> FTexts;
};
