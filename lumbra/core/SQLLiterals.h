#pragma once

// Values as SQL text, for scripts and the clipboard. Statements that are run bind their values instead.

#include <QByteArray>
#include <QString>
#include <QUuid>

/// Raises EConvertError for anything but a hexadecimal digit.
int HexDigitValue(QChar digit);
/// Raises EConvertError.
QByteArray HexToBytes(QStringView text);
QString BytesToHex(const QByteArray& bytes);

/// x'0AFF'. No bytes give '', as the clipboard format has it.
QString BytesToBlobLiteral(const QByteArray& bytes);
QString GUIDToBlobLiteral(const QUuid& value);
bool IsBlobLiteral(QStringView text);
/// Any other text gives its UTF-8 bytes, without the single quotes around it.
QByteArray BlobLiteralToBytes(QStringView text);

/// The shortest text that SQLite reads back as the same number. Infinity is 9e999, "not a number" null.
QString FloatToSQLLiteral(double value);
