#pragma once

// The light view of SQL text: words, numbers, quoted texts and signs, without any grammar. It is cheap
// enough for every keystroke, never fails, and drops blanks and comments.

#include <QList>
#include <QString>

#include <optional>

enum class TTokenType {
    /// A word, a quoted name or anything else; "-5" and "a+b" are one such token each.
    ttUnknown,
    /// A run of "<", "=", ">" and "|", or a "/".
    ttPredicate,
    ttNumber,
    ttComma,
    ttDot,
    ttOpenParen,
    ttCloseParen,
    ttSemicolon,
    ttParam,
    ttLiteral
};

struct TToken {
    TTokenType TokenType = TTokenType::ttUnknown;
    /// Written in quotes or brackets, and so never a keyword.
    bool IsIdent = false;
    /// As written, quotes included.
    QString Value;
    /// From 1, in UTF-16 code units.
    qsizetype StartPos = 0;
    qsizetype Size = 0;
};

/// Reads the tokens of a text one by one and keeps none. A NUL character ends the text.
/// An unclosed quote is the first character of an ordinary word. The text must outlive the scanner.
class TTokenScanner {
public:
    /// A token that still lies in the text.
    struct TSpan {
        TTokenType TokenType;
        bool IsQuoted;
        QStringView Text;
    };

    explicit TTokenScanner(QStringView text) : FRest(text) {}

    std::optional<TSpan> Next();

private:
    void SkipBlanksAndComments();
    TSpan Take(TTokenType type, qsizetype size);
    TSpan TakeWord(TTokenType type);
    TSpan TakeQuoted();

    QStringView FRest;
    /// Saves searching to the end again at each further "[".
    bool FNoClosingBracket = false;
};

/// The size of the comment at the start of the text; 0 when there is none.
qsizetype CommentSize(QStringView text);

QList<TToken> Tokenize(QStringView text);

/// A text with its tokens, which are made when first asked for and kept until the text changes.
/// It belongs to the one caller that created it. A bad index raises EListError.
class TTokenizer {
public:
    explicit TTokenizer(QString text = {}) : FText(std::move(text)) {}

    const QString& GetText() const { return FText; }
    void SetText(const QString& text);

    const QList<TToken>& Tokens() const;
    qsizetype GetTokenCount() const { return Tokens().size(); }
    const TToken& GetTokens(qsizetype index) const;

private:
    QString FText;
    mutable std::optional<QList<TToken>> FTokens;
};

/// The tokens separated by single blanks, none beside a dot, in lines of about twenty.
QString RebuildSQLFromTokens(const QString& text);
