#pragma once

#include "lumbra/core/files/Encoding.h"

/// Tells the encoding from the bytes: by the byte-order mark, else UTF-8 if the whole text is that,
/// else by ICU's statistics. A guess only counts if the whole text would be saved again as it is;
/// what remains is windows-1252, which gives every byte back.
class TEncodingDetectorChsdet final : public TEncodingDetector {
public:
    /// Answers UTF-16 little-endian for UTF-32.
    TEncoding GetBytesEncoding(QByteArrayView bytes) const override;
    /// Reads to the end of the stream, a piece at a time. One that cannot seek is judged by what it
    /// has ready.
    TEncoding GetStreamEncoding(QIODevice& stream) const override;
    TEncoding GetFileEncoding(const QString& fileName) const override;
};
