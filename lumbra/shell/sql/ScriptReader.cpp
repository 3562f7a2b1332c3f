#include "lumbra/shell/sql/ScriptReader.h"

#include "lumbra/sql/Splitter.h"
#include "lumbra/sql/Tokenizer.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

namespace {

bool IsBegin(QStringView statement)
{
    const auto first = TTokenScanner(statement).Next();
    return first && SameText(first->Text, u"BEGIN");
}

} // namespace

TStringBuffer::TStringBuffer(QIODevice& stream, const TEncoding& encoding)
    : FStream(stream), FEncoding(encoding), FDecoder(encoding.GetName().constData())
{}

bool TStringBuffer::ReadBuffer(QString& text)
{
    if (FAtEnd)
        return false;
    QByteArray block(BlockSize, Qt::Uninitialized);
    const qint64 size = FStream.read(block.data(), block.size());
    if (size < 0)
        throw EStreamError("Cannot read the script: " + FStream.errorString());
    if (size == 0)
        Finish(text);
    else
        text += QString(FDecoder.decode(QByteArrayView(block).first(size)));
    return !FAtEnd;
}

/// The decoder says nothing of a character that it is still waiting for, until something else follows.
void TStringBuffer::Finish(QString& text)
{
    FAtEnd = true;
    FEndsInsideCharacter = QString(FDecoder.decode(FEncoding.GetBytes(u"\n"))) != u"\n";
    if (FEndsInsideCharacter)
        text += QChar::ReplacementCharacter;
}

TStatementList TScriptReader::ReadStatements()
{
    QList<QStringView> pieces;
    QString text = std::exchange(FRest, {});
    QStringView rest;
    for (bool more = true; more && pieces.isEmpty();) {
        // An open statement is looked at again only when it has doubled, so a long one costs two readings in all.
        const qsizetype enough = 2 * text.size();
        do
            more = FBuffer.ReadBuffer(text);
        while (more && text.size() < enough);

        rest = text;
        while (const auto size = ClosedStatementSize(rest))
            pieces.append(std::exchange(rest, rest.sliced(*size)).first(*size));
        if (!more && !rest.isEmpty())
            pieces.append(std::exchange(rest, {}));
    }
    FRest = rest.toString();
    return {text, std::move(pieces)};
}

bool SQLScriptHasTransaction(const QString& fileName, const TEncoding& encoding)
{
    TSharedFile file(fileName);
    OpenFile(file, QIODevice::ReadOnly);
    TScriptReader reader(file, encoding);
    for (TStatementList statements; !(statements = reader.ReadStatements()).isEmpty();) {
        if (std::ranges::any_of(statements, IsBegin))
            return true;
    }
    return false;
}
