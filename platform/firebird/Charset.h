#pragma once

#include <QByteArray>
#include <QString>

/// The character set of a connection.
enum class TFirebirdCharset {
    /// "ISO8859_1". The ERP keeps Windows-1252 bytes in such columns, so that is what is sent and read.
    Latin1,
    Utf8
};

QByteArray CharsetName(TFirebirdCharset charset);

/// A character that the set lacks becomes "?".
QByteArray EncodeText(QStringView text, TFirebirdCharset charset);
QString DecodeText(QByteArrayView bytes, TFirebirdCharset charset);
