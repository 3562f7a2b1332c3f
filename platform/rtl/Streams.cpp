#include "platform/rtl/Streams.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/SharedFile.h"

#include <QBuffer>
#include <QSaveFile>

namespace {

[[noreturn]] void Fail(const char* operation, const QIODevice& stream, const QString& reason)
{
    const auto* file = qobject_cast<const QFileDevice*>(&stream);
    const QString subject = file ? Format("file \"%s\"", file->fileName()) : "the stream";
    throw EStreamError(Format("Cannot %s %s: %s", operation, subject, reason));
}

} // namespace

QByteArray ReadBuffer(QIODevice& stream, qint64 size)
{
    const QString endsEarly = "the data ends too early";
    if (size < 0 || (!stream.isSequential() && size > stream.bytesAvailable()))
        Fail("read", stream, endsEarly);
    // All of a stream in memory needs no copy.
    if (auto* buffer = qobject_cast<QBuffer*>(&stream); buffer && size == buffer->size() && buffer->seek(size))
        return buffer->data();
    QByteArray bytes(size, Qt::Uninitialized);
    for (qint64 done = 0; done < size;) {
        const qint64 count = stream.read(bytes.data() + done, size - done);
        if (count < 0)
            Fail("read", stream, stream.errorString());
        if (count == 0 && !stream.waitForReadyRead(-1))
            Fail("read", stream, endsEarly);
        done += count;
    }
    return bytes;
}

void WriteBuffer(QIODevice& stream, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const qint64 count = stream.write(bytes.data(), bytes.size());
        if (count <= 0)
            Fail("write", stream, stream.errorString());
        bytes = bytes.sliced(count);
    }
}

void OpenFile(QFileDevice& file, QIODevice::OpenMode mode)
{
    if (!file.open(mode))
        Fail("open", file, file.errorString());
}

void CommitFile(QSaveFile& file)
{
    // Qt 6.4 commits without looking whether its own last flush worked.
    if (!file.flush() || !file.commit())
        Fail("write", file, file.errorString());
}

QByteArray ReadFileBytes(const QString& fileName)
{
    TSharedFile file(fileName);
    OpenFile(file, QIODevice::ReadOnly);
    QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError)
        Fail("read", file, file.errorString());
    return bytes;
}

void WriteFileBytes(const QString& fileName, QByteArrayView bytes, std::optional<QFileDevice::Permissions> permissions)
{
    QSaveFile file(fileName);
    OpenFile(file, QIODevice::WriteOnly);
    if (permissions && !file.setPermissions(*permissions))
        Fail("protect", file, file.errorString());
    WriteBuffer(file, bytes);
    CommitFile(file);
}
