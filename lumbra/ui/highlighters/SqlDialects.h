#pragma once

#include <QObject>
#include <QStringView>

namespace SqlSyntax {
Q_NAMESPACE

enum TtkTokenKind {
    tkComment,
    tkDatatype,
    tkDefaultPackage,
    tkException,
    tkFunction,
    tkIdentifier,
    tkKey,
    tkNull,
    tkNumber,
    tkSpace,
    tkPLSQL,
    tkSQLPlus,
    tkString,
    tkSymbol,
    tkTableName,
    tkUnknown,
    tkVariable,
    tkConditionalComment,
    tkDelimitedIdentifier
};
constexpr int TokenKindCount = tkDelimitedIdentifier + 1;

enum TRangeState : quint8 { rsUnknown, rsComment, rsString, rsConditionalComment };

enum TSQLDialect {
    sqlStandard,
    sqlInterbase6,
    sqlMSSQL7,
    sqlMySQL,
    sqlOracle,
    sqlSybase,
    sqlIngres,
    sqlMSSQL2K,
    sqlPostgres,
    sqlNexus,
    sqlSQLite
};
Q_ENUM_NS(TSQLDialect)

/// The words of that kind, separated by commas. Only SQLite's lists are complete: the other dialects
/// share the common words of the standard.
QStringView WordsOf(TSQLDialect dialect, TtkTokenKind kind);

/// The signs that may stand in a word besides letters, digits and the underscore.
QStringView ExtraIdentChars(TSQLDialect dialect);

} // namespace SqlSyntax

using SqlSyntax::TSQLDialect, SqlSyntax::TtkTokenKind;
using enum SqlSyntax::TSQLDialect;
