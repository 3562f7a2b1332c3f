#pragma once

#include <QFile>

/// "LogEcommerce.log": the details of the current run of a shop, or of the last one. Making a log empties the file.
/// It belongs to the service's thread. Nothing raises: what cannot be written waits for the next line.
class TLogEcommerce {
public:
    /// The folder ends with "/".
    explicit TLogEcommerce(const QString& diretorio);

    /// Adds "dd/mm/yyyy hh:mm:ss -> " and the whole text.
    void Log(const QString& value);

private:
    bool OpenFile();

    QFile FFile;
    QByteArray FPending;
};

/// As log lines and mails begin.
QString TimeStamp(const QDateTime& moment);
