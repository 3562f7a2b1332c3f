#pragma once

// Whole text files in a given or detected encoding. Any thread; failures raise and name the file.

#include "lumbra/core/files/Encoding.h"

class TStringList;

struct TLoadedText {
    QString Text;
    /// Has a mark only when the data began with one, so that saving with it gives the same kind of file.
    TEncoding Encoding;
    /// Some bytes were not valid in that encoding: saving the text, even unchanged, would not give them back.
    bool IsLossy = false;
};

/// 0 when there is no such file.
qint64 GetFileSize(const QString& fileName);

/// An empty text writes nothing, not even a mark. A text with characters that the encoding lacks is written
/// as UTF-8 with its mark instead. The answer is the encoding that was used.
TEncoding SaveTextToStream(const QString& text, QIODevice& stream, const TEncoding& encoding = TEncoding::UTF8());
/// As SaveTextToStream. The former content stays until the new one is complete, wherever the folder allows that.
TEncoding SaveTextToFile(const QString& text, const QString& fileName, const TEncoding& encoding = TEncoding::UTF8());

/// From the stream's position to its end; the encoding's own mark is skipped.
TLoadedText LoadTextFromStream(QIODevice& stream, const TEncoding& encoding);
/// Without an encoding the registered detector chooses one.
TLoadedText LoadTextFromFile(const QString& fileName, const std::optional<TEncoding>& encoding = std::nullopt);
void LoadStringsFromFile(TStringList& strings, const QString& fileName);
/// For the program's own files, in which nothing is guessed: UTF-16 where a mark says so, else UTF-8.
QString LoadUnicodeTextFromFile(const QString& fileName);
