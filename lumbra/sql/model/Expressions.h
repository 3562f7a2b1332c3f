#pragma once

#include "lumbra/sql/model/Elements.h"

enum TSQLToken {
    stNone,
    stUnknown,
    stIntegerLiteral,
    stFloatingPointLiteral,
    stStringLiteral,
    stBlobLiteral,
    stKeyword,
    stOperator,
    stNumber,
    stCollateOption,
    stBindParam,
    stIdentifier,
    stDot,
    stOpenParen,
    stCloseParen,
    stComma,
    stFunction,
    stAll
};

/// One token of an expression, as it was read.
class TSQLItem final : public TSQLBase {
public:
    TSQLItem(TSQLToken token, QString value) : SQLToken(token), Value(std::move(value)) {}
    void Write(TSQLBuilder& sql) const override;

    TSQLToken SQLToken;
    QString Value;
};

using TSQLBaseItemList = TSQLElements<TSQLBase>;

/// Tokens and nested elements in the order of the text, written with each AND and OR term on a line of its own.
/// Lists may nest to any depth: neither writing nor freeing them recurses.
class TSQLList : public TSQLBase {
public:
    ~TSQLList() override;
    void Add(TSQLToken token, QString value);
    void Write(TSQLBuilder& sql) const override;

    TSQLBaseItemList Items;
};

/// An expression. It knows no precedence: all that stands right of an operator is one nested expression,
/// so `a * b + c` is (a, *, (b, +, (c))).
class TExpr final : public TSQLList {
public:
    /// Parses the text; an empty one leaves no items. Raises unless it is exactly one expression.
    void SetText(const QString& text);
};

/// The parenthesised part of OVER (…) or WINDOW name AS (…).
class TWindowDefn final : public TSQLList {
public:
    QString Name;
};

/// RAISE(IGNORE) or RAISE(kind, message) in a trigger.
class TRaise final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    QString RaiseKind;
    /// With its quotes.
    QString ErrorMessage;
};

/// One term of an ORDER BY.
class TOrderingTerm final : public TSQLBase {
public:
    void Write(TSQLBuilder& sql) const override;

    std::unique_ptr<TExpr> Expr;
    QString Collate;
    /// ASC or DESC, NULLS FIRST or NULLS LAST, or one of each.
    QString OrderDir;
};
