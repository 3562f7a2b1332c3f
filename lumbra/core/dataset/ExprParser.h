#pragma once

#include "platform/parsing/Grammar.h"

#include <QVariant>

#include <vector>

/// One step of a filter expression in postfix order: it takes its operands from a stack and leaves its result.
struct TExprStep {
    enum class TOperation {
        Constant,
        Identifier,
        // One operand.
        Not,
        Negate,
        IsNull,
        // Two operands.
        Equal,
        Greater,
        Less,
        NotEqual,
        GreaterOrEqual,
        LessOrEqual,
        And,
        Or,
        Like,
        Add,
        Subtract,
        Multiply,
        Divide,
        // The value and its two bounds.
        Between,
        // The value and as many candidates as Argument says.
        In
    };

    TOperation Operation;
    /// The constant, or the number of candidates.
    QVariant Argument = {};
    /// As written.
    QString Identifier = {};
};

/// Translates the text of a filter into steps, once, so that testing a record parses nothing.
/// All binary operators but "*" and "/" have one precedence and apply from left to right.
/// The steps are usable only after a successful parse.
class TDLExprParser final : public TCocoRGrammar {
public:
    TDLExprParser();

    const std::vector<TExprStep>& GetSteps() const { return FSteps; }
    /// False when SQL would group the operators otherwise, as in "a = 1 AND b = 2".
    bool GroupsLikeSQL() const { return FGroupsLikeSQL; }
    QString ErrorStr(int errorCode, const QString& data) const override;

private:
    void Parse() override;
    void Expression();
    bool Operation();
    void Term();
    void Factor();
    void Number(const QVariant& value);
    void Emit(TExprStep::TOperation operation, const QVariant& argument = {});

    std::vector<TExprStep> FSteps;
    bool FGroupsLikeSQL = true;
};
