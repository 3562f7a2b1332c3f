#pragma once

#include <array>
#include <string_view>

namespace sym {

// Both lists have the same order, and the numbers are the codes of the "… expected" errors.
// clang-format off
enum TTerminal : int {
    Eof, Ident, IntegerLiteral, FloatingPointLiteral, StringLiteral, BlobLiteral, BindParam, Semicolon, Explain,
    Query, Plan, Alter, Table, Dot, Rename, Add, Column, Analyze, Attach, Database, As, Key, Begin, Deferred,
    Immediate, Exclusive, Transaction, Constraint, Primary, Asc, Desc, Autoincrement, Not, Null, Unique, Check,
    OpenParen, CloseParen, Default, TrueWord, FalseWord, Collate, Commit, End, On, Conflict, Rollback, Abort, Fail,
    Ignore, Replace, Union, All, Intersect, Except, Create, Temp, Temporary, Index, If, Exists, Comma, Where,
    Without, With, Recursive, Trigger, Before, After, Instead, Of, Delete, Insert, Update, For, Each, Row,
    Statement, When, From, Order, By, Limit, Offset, Or, Into, Values, Do, Nothing, Set, Equal, View, Virtual,
    Using, Detach, Drop, References, Deferrable, Initially, Cascade, Restrict, No, Action, Match, Natural, Cross,
    Inner, Left, Outer, Join, CurrentTime, CurrentDate, CurrentTimestamp, Pragma, Indexed, Raise, Reindex, Release,
    Savepoint, Star, To, Select, Distinct, Group, Having, Window, Plus, Minus, Foreign, Vacuum, And, Cast, Case,
    Then, Else, Tilde, IsNull, NotNull, Is, EqualEqual, BangEqual, LessGreater, Like, Glob, Regexp, Escape,
    Between, In, Less, LessEqual, Greater, GreaterEqual, ShiftLeft, ShiftRight, Ampersand, Bar, Slash, Percent,
    Concat, Filter, Over, Partition, Range, Rows, Unbounded, Preceding, Current, Following, NoSymbol,
};

/// How each keyword and operator is written; for the others, what error messages call them.
inline constexpr auto Texts = std::to_array<std::string_view>({
    "EOF", "ident", "integer_literal", "floating_point_literal", "string_literal", "blob_literal", "bind_param",
    ";", "EXPLAIN", "QUERY", "PLAN", "ALTER", "TABLE", ".", "RENAME", "ADD", "COLUMN", "ANALYZE", "ATTACH",
    "DATABASE", "AS", "KEY", "BEGIN", "DEFERRED", "IMMEDIATE", "EXCLUSIVE", "TRANSACTION", "CONSTRAINT", "PRIMARY",
    "ASC", "DESC", "AUTOINCREMENT", "NOT", "NULL", "UNIQUE", "CHECK", "(", ")", "DEFAULT", "TRUE", "FALSE",
    "COLLATE", "COMMIT", "END", "ON", "CONFLICT", "ROLLBACK", "ABORT", "FAIL", "IGNORE", "REPLACE", "UNION", "ALL",
    "INTERSECT", "EXCEPT", "CREATE", "TEMP", "TEMPORARY", "INDEX", "IF", "EXISTS", ",", "WHERE", "WITHOUT", "WITH",
    "RECURSIVE", "TRIGGER", "BEFORE", "AFTER", "INSTEAD", "OF", "DELETE", "INSERT", "UPDATE", "FOR", "EACH", "ROW",
    "STATEMENT", "WHEN", "FROM", "ORDER", "BY", "LIMIT", "OFFSET", "OR", "INTO", "VALUES", "DO", "NOTHING", "SET",
    "=", "VIEW", "VIRTUAL", "USING", "DETACH", "DROP", "REFERENCES", "DEFERRABLE", "INITIALLY", "CASCADE",
    "RESTRICT", "NO", "ACTION", "MATCH", "NATURAL", "CROSS", "INNER", "LEFT", "OUTER", "JOIN", "CURRENT_TIME",
    "CURRENT_DATE", "CURRENT_TIMESTAMP", "PRAGMA", "INDEXED", "RAISE", "REINDEX", "RELEASE", "SAVEPOINT", "*",
    "TO", "SELECT", "DISTINCT", "GROUP", "HAVING", "WINDOW", "+", "-", "FOREIGN", "VACUUM", "AND", "CAST", "CASE",
    "THEN", "ELSE", "~", "ISNULL", "NOTNULL", "IS", "==", "!=", "<>", "LIKE", "GLOB", "REGEXP", "ESCAPE",
    "BETWEEN", "IN", "<", "<=", ">", ">=", "<<", ">>", "&", "|", "/", "%", "||", "FILTER", "OVER", "PARTITION",
    "RANGE", "ROWS", "UNBOUNDED", "PRECEDING", "CURRENT", "FOLLOWING", "not",
});
// clang-format on

static_assert(Texts.size() == NoSymbol + 1 && Texts[Select] == "SELECT");

/// Whether the terminal always has the same text, letter case aside.
constexpr bool HasFixedText(int terminal)
{
    return terminal > BindParam && terminal < NoSymbol;
}

} // namespace sym
