#include "lumbra/dataio/migration/ScriptWriter.h"

#include "lumbra/sqlite/Storage.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

void TScriptWriter::WritePreamble()
{
    WriteBuffer(FStream, FEncoding.GetPreamble());
}

void TScriptWriter::SetSubject(const QString& name)
{
    Flush();
    FSubject = name;
}

void TScriptWriter::Write(const QString& text)
{
    FBuffer += text.toUtf8();
}

void TScriptWriter::WriteLine(const QString& text)
{
    Write(text);
    EndLine();
}

void TScriptWriter::WriteComment(QString text)
{
    WriteLine("/* " + text.replace("*/", "* /") + " */");
}

void TScriptWriter::EndLine()
{
    constexpr qsizetype PieceSize = 256 * 1024;
    FBuffer.append("\r\n", 2);
    if (FBuffer.size() >= PieceSize)
        Flush();
}

void TScriptWriter::Flush()
{
    if (FEncoding.WithMark() == TEncoding::UTF8()) {
        WriteBuffer(FStream, FBuffer);
    } else {
        const QString text = DecodeText(FBuffer);
        const QByteArray bytes = FEncoding.GetBytes(text);
        if (!FEncoding.IsUnicode() && FEncoding.GetString(bytes) != text)
            throw EConvertError(Localize("%s holds characters that the encoding %s cannot represent.", FSubject,
                                         FEncoding.GetName().constData()));
        WriteBuffer(FStream, bytes);
    }
    // Unlike clear, this keeps the memory.
    FBuffer.resize(0);
}
