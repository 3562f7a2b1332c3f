#pragma once

#include <QList>
#include <QString>

#include <optional>

enum class TCocoErrorType { Syntax, Semantic };

/// One error that a parser recorded. Lines and columns count from 1.
struct TCocoError {
    int ErrorCode = 0;
    qsizetype Line = 1;
    qsizetype Col = 1;
    TCocoErrorType ErrorType = TCocoErrorType::Syntax;
    QString Data;
    QString Message;
};

/// Finds the line and column of places in one text. CR, LF and CR LF each end a line.
/// Places asked for in rising order cost one pass over the text altogether.
class TLineCounter {
public:
    void MoveTo(QStringView source, qsizetype position);
    qsizetype GetLine() const { return FLine; }
    qsizetype GetCol() const { return FPosition - FLineStart + 1; }

private:
    qsizetype FPosition = 0;
    qsizetype FLine = 1;
    qsizetype FLineStart = 0;
};

/// The source with numbered lines, a "*****" line with a caret under each error, and the number of errors.
QString WriteErrorListing(QStringView source, QList<TCocoError> errors);

/// The lines of a listing that lead up to its first error, at most 15; empty when it shows no error.
QString ShortenErrorListing(QStringView listing);

/// The message with its error listing on lines of its own, where the marks of the listing point at what they mean in
/// a font of equal widths. None for a message without a listing.
std::optional<QString> AlignErrorListing(const QString& message);
