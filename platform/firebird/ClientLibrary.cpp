#include "platform/firebird/ClientLibrary.h"

#include "platform/firebird/Charset.h"
#include "platform/firebird/SilentServer.h"

#include <QStringList>
#include <QtEndian>

#include <algorithm>
#include <csignal>
#include <limits>
#include <mutex>

namespace {

int RefuseShutdownBySignal(int reason, int /*mask*/, void* /*argument*/)
{
    return reason == fb_shutrsn_signal ? 1 : 0;
}

template <typename TInteger>
QByteArray LittleEndian(TInteger value)
{
    QByteArray bytes(sizeof value, Qt::Uninitialized);
    qToLittleEndian(value, bytes.data());
    return bytes;
}

qint64 ToNumber(QByteArrayView bytes)
{
    return isc_portable_integer(reinterpret_cast<const ISC_UCHAR*>(bytes.data()), static_cast<short>(bytes.size()));
}

} // namespace

QString DecodeMessage(QByteArrayView bytes)
{
    return DecodeText(bytes, bytes.isValidUtf8() ? TFirebirdCharset::Utf8 : TFirebirdCharset::Latin1).trimmed();
}

void PrepareClientLibrary()
{
    // On SIGTERM the library cuts all connections and exits from a thread of its own. A program that handles the
    // signal itself wants to finish its piece of work first. Refusing is not enough: on a busy machine that thread
    // may get its turn only when the program is already in `exit`, so the signal must not wake it at all.
    static std::once_flag once;
    std::call_once(once, [] {
        struct sigaction onTerminate = {};
        struct sigaction onInterrupt = {};
        sigaction(SIGTERM, nullptr, &onTerminate);
        sigaction(SIGINT, nullptr, &onInterrupt);
        if (onTerminate.sa_handler == SIG_DFL)
            return;
        TServerWatch noServer({.Protocol = TFirebirdProtocol::Embedded});
        TStatus status(noServer);
        fb_shutdown_callback(status, RefuseShutdownBySignal, fb_shut_confirmation, nullptr);
        status.Check("set up the Firebird client library");

        // The library sets its handlers at the first attachment, even at one that is as malformed as this.
        isc_db_handle none = 0;
        isc_attach_database(status, 0, "-", &none, 1, nullptr);
        sigaction(SIGTERM, &onTerminate, nullptr);
        sigaction(SIGINT, &onInterrupt, nullptr);
    });
}

void TStatus::Check(const QString& action) const
{
    if (!Failed())
        return;
    if (const char* verdict = FWatch.GetVerdict())
        throw ESilentServer("Cannot " + action + ": " + verdict);
    throw EFirebirdError("Cannot " + action + ": " + Text(), IsLockConflict());
}

QString TStatus::Text() const
{
    QStringList lines;
    char line[1024];
    for (const ISC_STATUS* position = FVector; fb_interpret(line, sizeof line, &position);)
        lines << DecodeMessage(line);
    return lines.join("; ");
}

bool TStatus::IsLockConflict() const
{
    constexpr ISC_STATUS conflicts[] = {isc_lock_timeout, isc_lock_conflict, isc_deadlock, isc_update_conflict};
    return std::find(std::begin(conflicts), std::end(conflicts), FVector[1]) != std::end(conflicts);
}

TParameterBlock& TParameterBlock::Tag(int tag)
{
    FBytes.append(static_cast<char>(tag));
    return *this;
}

TParameterBlock& TParameterBlock::Text(int tag, const QByteArray& text)
{
    if (text.size() > std::numeric_limits<quint8>::max())
        throw EFirebirdError("A Firebird user name or password cannot be longer than 255 bytes");
    Tag(tag).FBytes += LittleEndian(static_cast<quint8>(text.size())) + text;
    return *this;
}

TParameterBlock& TParameterBlock::Number(int tag, quint32 value)
{
    return Text(tag, LittleEndian(value));
}

TParameterBlock& TParameterBlock::ServiceText(int tag, const QByteArray& text)
{
    Tag(tag).FBytes += LittleEndian(static_cast<quint16>(text.size())) + text;
    if (FBytes.size() > std::numeric_limits<quint16>::max())
        throw EFirebirdError("A request to the Firebird server cannot be longer than 65535 bytes");
    return *this;
}

TParameterBlock& TParameterBlock::ServiceNumber(int tag, quint32 value)
{
    Tag(tag).FBytes += LittleEndian(value);
    return *this;
}

int TInfoReader::Tag()
{
    return static_cast<quint8>(Take(1).front());
}

QByteArrayView TInfoReader::Value()
{
    return Take(qFromLittleEndian<quint16>(Take(sizeof(quint16)).data()));
}

qint64 TInfoReader::Number()
{
    return ToNumber(Value());
}

qint64 TInfoReader::BareNumber()
{
    return ToNumber(Take(sizeof(quint32)));
}

QByteArrayView TInfoReader::Take(qsizetype count)
{
    if (count > FRest.size())
        throw EFirebirdError("The reply of the Firebird server is cut off");
    const QByteArrayView taken = FRest.first(count);
    FRest = FRest.sliced(count);
    return taken;
}
