#pragma once

#include "lumbra/schema/design/DesignChange.h"
#include "lumbra/schema/design/UnjudgedTexts.h"

/// Notices views and triggers that still compile after a change, but do something else: a name has come to mean another
/// column, a natural join has other columns, or values that go by position land elsewhere.
/// For a moment a stand-in takes the designed object's place. It has the former columns in their former places, before
/// and after the change, so whatever uses it must compile to the same program. What does not compile before the change
/// is left to TUnjudgedTexts. Made and verified inside the change's transaction; raises EDesignRefused.
class TMeaningCheck {
public:
    TMeaningCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema, const TDesignChange& change);
    void Verify() const;

private:
    /// The instructions of a statement, or else why it does not compile.
    struct TProgram {
        QByteArray Code;
        QString Objection = {};
    };
    /// One for each way of using an object.
    using TPrograms = QList<TProgram>;
    class TStandIn;

    struct TColumns {
        /// The former columns in their order, under their new names; a deleted one has a name that nobody uses.
        QStringList Former;
        QStringList Deleted = {};
        QStringList Added = {};
        bool Moved = false;
    };

    void CompileFormerState();
    void CompareWithStandIn(const TColumns& columns) const;
    TUnjudgedTexts FindUnjudgedTexts() const;
    TColumns CompareColumns() const;
    TColumnOutcome Outcome(const TColumns& columns) const;
    TProgram ReadProgram(const QString& explain) const;
    QList<TPrograms> Compile(const TQualifiedName& designed) const;
    void RefuseUnlessSame(const QList<TPrograms>& expected, const QList<TPrograms>& found, const char* reason) const;

    TDLSQLiteDatabase& FDatabase;
    const TDesignChange& FChange;
    /// The designed object comes first.
    QList<const TDDLItem*> FDependants;
    QStringList FFormerColumns;
    QList<QList<qsizetype>> FKeys;
    QList<TPrograms> FBefore;
    const TDDLItem* FGoesByPosition = nullptr;
};
