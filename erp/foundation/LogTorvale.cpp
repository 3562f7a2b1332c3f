#include "erp/foundation/LogTorvale.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Exceptions.h"

#include <QFile>

#include <ctime>

namespace {

constexpr qint64 LargestFile = 1'024'000;
constexpr qsizetype LongestMessage = 254;

QByteArray CutMessage(const QString& message)
{
    const QByteArray bytes = message.toUtf8();
    if (bytes.size() <= LongestMessage)
        return bytes;
    const auto continuesCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    qsizetype end = LongestMessage;
    while (continuesCharacter(bytes[end]))
        --end;
    return bytes.first(end);
}

QByteArray TimeStamp()
{
    const time_t now = time(nullptr);
    tm local = {};
    char text[sizeof "dd/mm/yyyy hh:mm:ss"] = {};
    strftime(text, sizeof text, "%d/%m/%Y %H:%M:%S", localtime_r(&now, &local));
    return text;
}

} // namespace

TLogTorvale::TLogTorvale(const QString& diretorio, TEnumSistema sistema)
    : FFileName(JoinPath(diretorio, EnumSistemaToLog(sistema)))
{}

void TLogTorvale::RegistraTodas(const QStringList& values)
{
    const std::lock_guard lock(FMutex);
    const QByteArray start = TimeStamp() + " -> ";
    for (const QString& value : values) {
        // Had these lines been written one by one, the file would start afresh here.
        if (FPending.size() > LargestFile) {
            FPending.clear();
            FReplaceFile = true;
        }
        FPending.append(start).append(CutMessage(value)).append("\r\n");
    }
    WritePending();
}

void TLogTorvale::RegistraLonga(const QString& value)
{
    // A peer's whole error page would push everything else out of the file.
    constexpr int MostLines = 16;
    QStringList lines;
    qsizetype done = 0;
    do {
        lines << QString::fromUtf8(CutMessage(value.mid(done, LongestMessage + 1)));
        done += lines.last().size();
    } while (done < value.size() && lines.size() < MostLines);
    RegistraTodas(lines);
}

bool TLogTorvale::Attempt(const std::function<void()>& work, const QString& prefix)
{
    try {
        work();
        return true;
    } catch (const std::exception& failure) {
        Registra(prefix + ExceptionMessage(failure));
        return false;
    }
}

void TLogTorvale::WritePending()
{
    QFile file(FFileName);
    FReplaceFile |= file.size() > LargestFile;
    // Removing also works for the file of another account, which we might not be allowed to empty.
    if (FReplaceFile)
        file.remove();
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered |
                   (FReplaceFile ? QIODevice::Truncate : QIODevice::Append)))
        return;
    FReplaceFile = false;
    FPending.remove(0, std::max<qint64>(file.write(FPending), 0));
}
