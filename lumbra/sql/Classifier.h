#pragma once

#include "lumbra/sql/SQLTokenType.h"
#include "lumbra/sql/Tokenizer.h"

namespace Classifier {

/// Keywords that belong together are one token: its value has single blanks, its size spans them as written.
struct TSQLToken : TToken {
    TSQLTokenType SQLToken = TSQLTokenType::stUnknown;
    /// The kind of the token that opened the clause in which this one stands.
    TSQLTokenType Section = TSQLTokenType::stUnknown;
};

/// Gives each token of a statement its meaning by its neighbours alone, so that code completion works on
/// text that is still being typed. It never fails: what it cannot place stays stUnknown. The work is done
/// when first asked for. It belongs to the one caller that created it. A bad index raises EListError.
class TSQLParser {
public:
    explicit TSQLParser(QString text = {}) : FText(std::move(text)) {}

    const QString& GetText() const { return FText; }
    void SetText(const QString& text);

    const QList<TSQLToken>& Tokens() const { return Classified().Tokens; }
    qsizetype GetTokenCount() const { return Tokens().size(); }
    const TSQLToken& GetTokens(qsizetype index) const;
    /// The kind of the whole statement.
    TSQLTokenType GetSQLCommand() const { return Classified().Command; }

private:
    struct TResult {
        QList<TSQLToken> Tokens;
        TSQLTokenType Command = TSQLTokenType::stUnknown;
    };
    class TPass;

    const TResult& Classified() const;

    QString FText;
    mutable std::optional<TResult> FResult;
};

} // namespace Classifier
