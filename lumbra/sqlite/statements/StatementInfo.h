#pragma once

#include "lumbra/sql/model/Elements.h"

#include <QByteArray>
#include <QString>

#include <optional>

/// What the connection's bookkeeping must know of one statement. A plain value, so it outlives the
/// statement, which an event handler may free. Names are bare.
struct TStatementInfo {
    TStatementInfo() = default;
    explicit TStatementInfo(QString sql);

    bool ChangesRows() const { return Command == scInsert || Command == scUpdate || Command == scDelete; }
    bool ControlsTransaction() const
    {
        return Command == scBegin || Command == scSavepoint || Command == scRelease || Command == scRollback;
    }
    bool SetsPragma(QStringView name) const { return PragmaValue && PragmaName == name; }

    QString SQL;
    /// For events and messages.
    QString MaskedSQL;
    TSQLCommand Command = scUnknown;
    QString SavepointName;
    /// Absent without a KEY clause.
    std::optional<QByteArray> AttachKey;
    /// In small letters.
    QString PragmaName;
    std::optional<QString> PragmaValue;
    /// The text itself calls load_extension, as opposed to a view or trigger that it sets off.
    bool LoadsExtension = false;
};

/// False for a text of only blanks, comments and semicolons.
bool HoldsStatement(QStringView sql);
/// The text without blanks at its ends and without the semicolon that ends it, so that more may follow on
/// a new line.
QString StripTerminators(const QString& sql);
/// The first five lines.
QString AbbreviateSQL(const QString& sql);
