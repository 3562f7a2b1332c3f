#pragma once

// The object model of SQL: trees of plain data that write themselves as text.
//
// Names are held as SQL writes them, quotes included: `[a]` is the table a. A name from the catalog goes through
// `QuoteName` before it is put here, and a name from here through `UnquoteIdentifier` before it is compared.
// Keywords that are held as text keep the case in which they were read.

#include <QString>

#include <memory>
#include <vector>

class TSQLBuilder;

template <class Element>
using TSQLElements = std::vector<std::unique_ptr<Element>>;

/// Any part of a statement. It owns its children; a tree belongs to one thread at a time.
/// A child may be null: where it is optional, and wherever a syntax error cut the statement short.
class TSQLBase {
public:
    Q_DISABLE_COPY_MOVE(TSQLBase)
    virtual ~TSQLBase() = default;

    QString GetText() const;
    virtual void Write(TSQLBuilder& sql) const = 0;

protected:
    TSQLBase() = default;
};

enum TSQLCommand {
    scUnknown,
    scAlterTable,
    scAnalyze,
    scAttach,
    scBegin,
    scCommit,
    scCreateIndex,
    scCreateTable,
    scCreateTrigger,
    scCreateView,
    scCreateVirtualTable,
    scDelete,
    scDetach,
    scDropIndex,
    scDropTable,
    scDropTrigger,
    scDropView,
    scEnd,
    scExplain,
    scInsert,
    scPragma,
    scReindex,
    scRelease,
    scRollback,
    scSavepoint,
    scSelect,
    scUpdate,
    scVacuum,
    scWith
};

/// A whole statement; its text has no ";".
class TSQLStmt : public TSQLBase {
public:
    const TSQLCommand SQLCommand;

protected:
    explicit TSQLStmt(TSQLCommand command) : SQLCommand(command) {}
};

/// The statements of a script or of a trigger's body.
class TSQLStmtList : public TSQLElements<TSQLStmt> {
public:
    /// Each statement followed by ";" and a line break.
    QString GetText() const;
};
