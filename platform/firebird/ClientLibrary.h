#pragma once

// What the sources of this room share when they call the client library. Nothing outside includes it.

#include "platform/firebird/ServerWatch.h"

#include <QByteArray>
#include <QDate>

#include <cerrno>
#include <ibase.h>

/// Day 0 of Firebird's dates, and the unit of its times of day.
inline const QDate FirebirdEpoch(1858, 11, 17);
constexpr int FirebirdTicksPerMillisecond = ISC_TIME_SECONDS_PRECISION / 1000;

/// A message of the library or of a server. It quotes names, which are UTF-8, and values, which are in the character
/// set of their connection or database.
QString DecodeMessage(QByteArrayView bytes);

/// To be called before anything is attached.
void PrepareClientLibrary();

/// For each call into the library: version 4.0 reads folders in a loop that goes on for as long as errno is EINTR, and
/// an interrupted wait leaves that behind.
inline void ForgetInterruption()
{
    errno = 0;
}

/// The status vector of a call into the client library: pass it as the first argument, then check it.
/// While it lives, the connection counts as waiting for its server.
class TStatus {
public:
    explicit TStatus(TServerWatch& watch) : FWatch(watch) { FWatch.BeginWaiting(); }
    ~TStatus() { FWatch.EndWaiting(); }
    Q_DISABLE_COPY_MOVE(TStatus)

    operator ISC_STATUS*()
    {
        ForgetInterruption();
        FWatch.CountCall();
        return FVector;
    }

    bool Failed() const { return FVector[0] == isc_arg_gds && FVector[1] != 0; }
    /// Raises EFirebirdError with "Cannot <action>: " and the library's own words.
    void Check(const QString& action) const;

private:
    QString Text() const;
    bool IsLockConflict() const;

    TServerWatch& FWatch;
    ISC_STATUS_ARRAY FVector = {};
};

/// A block of tagged parameters. Attachments and transactions give each value a length of one byte;
/// service requests give texts a length of two bytes and numbers none.
class TParameterBlock {
public:
    TParameterBlock& Tag(int tag);
    TParameterBlock& Text(int tag, const QByteArray& text);
    TParameterBlock& Number(int tag, quint32 value);
    TParameterBlock& ServiceText(int tag, const QByteArray& text);
    TParameterBlock& ServiceNumber(int tag, quint32 value);

    const char* Data() const { return FBytes.constData(); }
    unsigned short Size() const { return static_cast<unsigned short>(FBytes.size()); }

private:
    QByteArray FBytes;
};

/// Reads the reply to a request for information from its start; raises when it is shorter than it says.
class TInfoReader {
public:
    explicit TInfoReader(QByteArrayView reply) : FRest(reply) {}

    int Tag();
    /// The bytes that follow a length of two bytes.
    QByteArrayView Value();
    qint64 Number();
    /// Four bytes without a length before them.
    qint64 BareNumber();

private:
    QByteArrayView Take(qsizetype count);

    QByteArrayView FRest;
};
