#pragma once

#include "lumbra/core/files/Encoding.h"
#include "lumbra/sql/StatementList.h"

#include <QStringDecoder>

class QIODevice;

/// Decodes a stream block by block, without the byte-order mark; a character that a block cuts comes whole with
/// the next. The stream outlives it. A failure to read raises EStreamError. It belongs to one thread.
class TStringBuffer {
public:
    static constexpr qsizetype BlockSize = 64 * 1024;

    TStringBuffer(QIODevice& stream, const TEncoding& encoding);

    /// Appends the characters of the next block; false at the end of the stream.
    bool ReadBuffer(QString& text);
    /// Some of the bytes read so far were no text in this encoding, and have become replacement characters.
    bool HasInvalidBytes() const { return FEndsInsideCharacter || FDecoder.hasError(); }

private:
    void Finish(QString& text);

    QIODevice& FStream;
    TEncoding FEncoding;
    QStringDecoder FDecoder;
    bool FEndsInsideCharacter = false;
    bool FAtEnd = false;
};

/// Reads a script of any size as whole statements, holding little more than one block or the longest statement.
/// The stream outlives it. It belongs to one thread.
class TScriptReader {
public:
    TScriptReader(QIODevice& stream, const TEncoding& encoding) : FBuffer(stream, encoding) {}

    /// The next statements, each with the blanks and comments before it; none at the end. Only the very last
    /// piece of the script can lack its ";".
    TStatementList ReadStatements();
    /// Ask before running what has been read: values with such bytes would be stored changed.
    bool HasInvalidBytes() const { return FBuffer.HasInvalidBytes(); }

private:
    TStringBuffer FBuffer;
    /// What follows the last closed statement.
    QString FRest;
};

/// Whether one of the script's statements is a BEGIN. Raises when the file cannot be read.
bool SQLScriptHasTransaction(const QString& fileName, const TEncoding& encoding);
