#pragma once

#include <QObject>
#include <QRegularExpression>
#include <QStringMatcher>

#include <optional>
#include <vector>

enum TSynSearchOption {
    ssoMatchCase = 1 << 0,
    ssoWholeWord = 1 << 1,
    ssoBackwards = 1 << 2,
    ssoEntireScope = 1 << 3,
    ssoSelectedOnly = 1 << 4,
    ssoReplace = 1 << 5,
    ssoReplaceAll = 1 << 6,
    ssoPrompt = 1 << 7,
};
Q_DECLARE_FLAGS(TSynSearchOptions, TSynSearchOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TSynSearchOptions)

enum TSynReplaceAction { raCancel, raSkip, raReplace, raReplaceAll };

struct TSearchMatch {
    /// Counted from 0.
    int Start = 0;
    int Length = 0;
    QString Replacement;
};

/// Finds a pattern in single lines. An editor only refers to its engine and lets go when it is
/// freed. A pattern that cannot be used raises `ESynEditError`.
class TSynEditSearchCustom : public QObject {
public:
    virtual void Prepare(const QString& pattern, const QString& replacement, TSynSearchOptions options) = 0;
    /// The matches from left to right, which don't overlap.
    virtual std::vector<TSearchMatch> FindAll(const QString& line) const = 0;
};

/// Searches for the text as it stands, and replaces it with the text as it stands.
class TSynEditSearch final : public TSynEditSearchCustom {
public:
    void Prepare(const QString& pattern, const QString& replacement, TSynSearchOptions options) override;
    std::vector<TSearchMatch> FindAll(const QString& line) const override;

private:
    QStringMatcher FMatcher;
    QString FPattern;
    QString FReplacement;
    bool FWholeWord = false;
};

/// Searches with Perl-compatible regular expressions. In a replacement `$1` to `$9` stand for the
/// groups, `$0` and `$&` for the match and `$$` for a dollar sign.
class TSynEditRegexSearch final : public TSynEditSearchCustom {
public:
    void Prepare(const QString& pattern, const QString& replacement, TSynSearchOptions options) override;
    /// Also fails when the expression gives up on the line, which is not the same as "no match".
    std::vector<TSearchMatch> FindAll(const QString& line) const override;

private:
    QString ReplacementFor(const QRegularExpressionMatch& match) const;

    QRegularExpression FExpression;
    QString FPattern;
    QString FReplacement;
};
