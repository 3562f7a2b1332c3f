#pragma once

#include "lumbra/core/files/Encoding.h"

/// Collects the lines of a script as UTF-8 and writes them to a stream, which outlives it, in large pieces.
/// A text that the encoding cannot hold raises EConvertError, naming the current subject; a stream that fails raises
/// EStreamError. What has not been flushed is lost at its end.
class TScriptWriter {
public:
    TScriptWriter(QIODevice& stream, const TEncoding& encoding) : FStream(stream), FEncoding(encoding) {}

    void WritePreamble();
    /// What the following lines are about.
    void SetSubject(const QString& name);
    void Write(const QString& text);
    void WriteLine(const QString& text = {});
    /// The text cannot end the comment, whatever it holds.
    void WriteComment(QString text);
    /// For writing in place: append whole characters to the buffer, then end the line.
    QByteArray& Buffer() { return FBuffer; }
    void EndLine();
    void Flush();

private:
    QIODevice& FStream;
    TEncoding FEncoding;
    QByteArray FBuffer;
    QString FSubject;
};
