#pragma once

#include "lumbra/core/files/Encoding.h"

#include <QVariant>

#include <memory>
#include <optional>

/// The characters of a stream, with every line ended by one LF but the last. Copies share the text, and each has
/// its own position.
class TBuffer {
public:
    /// Reads at most `limit` bytes from the stream's start. A byte-order mark holds over the encoding. Zeros at
    /// the very end are no part of the text.
    TBuffer(QIODevice& stream, const TEncoding& encoding, qint64 limit = std::numeric_limits<qint64>::max());

    bool AtEnd() const { return FCurrent == FData.size(); }
    bool Contains(QChar character) const { return FData.contains(character); }
    bool ComesNext(QChar character) const { return !AtEnd() && FData.at(FCurrent) == character; }
    /// False at the end.
    bool GetChar(QChar& character);
    /// Takes the character only if it comes next.
    bool Skip(QChar character);
    /// Takes all before the first character that `stops`.
    template <class Predicate>
    QStringView ReadUntil(Predicate stops)
    {
        const QChar* start = FData.constData() + FCurrent;
        const QChar* end = std::find_if(start, FData.constEnd(), stops);
        FCurrent += end - start;
        return {start, end};
    }

private:
    QString FData;
    qsizetype FCurrent = 0;
};

/// Reads delimited text record by record. It raises nothing: see GetLastError.
class TTextParser {
public:
    /// A TAB gives a TTSVParser, any other delimiter a TCSVParser; with 0 every record is one value.
    static std::unique_ptr<TTextParser> Create(TBuffer buffer, QChar delimiter);
    virtual ~TTextParser() = default;

    bool Eof() const { return FBuffer.AtEnd(); }
    /// Why the last record was empty; empty when there was nothing wrong with it.
    const QString& GetLastError() const { return FLastError; }
    /// Texts and Nulls; none at the end, and for a record that is damaged.
    virtual QVariantList ReadValues() = 0;

protected:
    explicit TTextParser(TBuffer buffer) : FBuffer(std::move(buffer)) {}

    TBuffer FBuffer;
    QString FLastError;
};

/// Values may stand in double quotes. Nothing between two delimiters is Null, and two quotes are the empty text.
class TCSVParser : public TTextParser {
public:
    TCSVParser(TBuffer buffer, QChar delimiter) : TTextParser(std::move(buffer)), FDelimiter(delimiter) {}

    QVariantList ReadValues() override;

private:
    bool SkipOpeningQuote();
    QStringView ReadPlain();
    QString ReadQuoted();

    QChar FDelimiter;
};

/// Knows no Null, and skips empty lines. Quotes are characters like any other, unless they enclose a whole value that
/// holds a line break or a TAB, or begins with a quote itself: so spreadsheets and TTSVExporter copy such a cell.
class TTSVParser : public TTextParser {
public:
    explicit TTSVParser(TBuffer buffer) : TTextParser(std::move(buffer)) {}

    QVariantList ReadValues() override;

private:
    std::optional<QString> TryReadQuoted();

    qsizetype FFieldCount = 0;
};

/// One value with nothing in it but blanks: an empty line.
bool IsBlankRecord(const QVariantList& values);
