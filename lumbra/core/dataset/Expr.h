#pragma once

#include "lumbra/core/dataset/ExprParser.h"
#include "platform/rtl/Method.h"

/// Gets the identifier as written, quotes included, and sets its value, which starts as Null.
using TGetIdentifierEvent = TMethodOf<const QString&, QVariant&>;
/// Gets subject and pattern, and sets whether they match.
using TCustomLikeEvent = TMethodOf<const QVariant&, const QVariant&, bool&>;

/// Evaluates a dataset's filter for one record after another. The text is parsed when it is set.
/// Null equals only Null; ordering it gives Null, which AND and OR treat as SQL does.
/// Owned by its dataset and used on that one's thread.
class TDLExpr {
public:
    TGetIdentifierEvent OnGetIdentifier;
    /// Without a handler the built-in matcher answers.
    TCustomLikeEvent OnCustomLike;

    const QString& GetExpression() const { return FParser.GetSource(); }
    /// Never raises; the same text again costs nothing.
    void SetExpression(const QString& text);
    /// As written, each as often as it occurs.
    QStringList GetIdentifiers() const;
    bool GetSuccessful() const { return FParser.GetSuccessful(); }
    const QList<TCocoError>& GetErrorList() const { return FParser.GetErrorList(); }
    /// Raises EDatabaseError with the first error when the text did not parse.
    void CheckSyntax() const;
    /// Raises EDatabaseError when the text would select other rows here than it does as SQL.
    void CheckGrouping() const;

    /// Whether texts compare without regard to the case of ASCII letters.
    bool GetCaseInsensitive() const { return FCaseInsensitive; }
    void SetCaseInsensitive(bool value) { FCaseInsensitive = value; }

    /// How a text that is compared with a date-time is read; the two are compared to the millisecond.
    const QString& GetDateFormat() const { return FDateFormat; }
    void SetDateFormat(const QString& format);
    /// Only its separator counts: the first character that is no small letter.
    const QString& GetTimeFormat() const { return FTimeFormat; }
    void SetTimeFormat(const QString& format);
    /// Before the fraction of a second.
    QChar GetDecimalSeparator() const { return FDecimalSeparator; }
    void SetDecimalSeparator(QChar value);

    /// The value for the record that the events stand on; Null for an empty text.
    /// Raises like CheckSyntax, and EConvertError for operands that don't go together.
    QVariant Execute() const;

private:
    QVariant Apply(const TExprStep& step, std::span<const QVariant> operands) const;
    QVariant Compare(TExprStep::TOperation operation, const QVariant& a, const QVariant& b) const;
    QVariant CompareValues(TExprStep::TOperation operation, const QVariant& a, const QVariant& b) const;
    qint64 MillisecondsOf(const QVariant& moment) const;
    QString WithStandardTime(const QString& text) const;
    bool DoLike(const QVariant& subject, const QVariant& pattern) const;

    TDLExprParser FParser;
    QString FDateFormat = "yyyy-mm-dd";
    QString FTimeFormat = "hh:nn:ss.zzz";
    QChar FTimeSeparator = u':';
    QChar FDecimalSeparator = u'.';
    /// The first few texts that were read as moments: the constants of the filter, which every record would read again.
    mutable QList<std::pair<QString, qint64>> FKnownMoments;
    bool FCaseInsensitive = false;
};
