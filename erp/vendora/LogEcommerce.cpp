#include "erp/vendora/LogEcommerce.h"

#include <QDateTime>

TLogEcommerce::TLogEcommerce(const QString& diretorio) : FFile(diretorio + "LogEcommerce.log")
{
    // Removing also works for the file of another account, which we might not be allowed to empty.
    FFile.remove();
    OpenFile();
}

void TLogEcommerce::Log(const QString& value)
{
    FPending += (TimeStamp(QDateTime::currentDateTime()) + " -> " + value + "\r\n").toUtf8();
    if (OpenFile())
        FPending.remove(0, std::max<qint64>(FFile.write(FPending), 0));
}

bool TLogEcommerce::OpenFile()
{
    return FFile.isOpen() || FFile.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered);
}

QString TimeStamp(const QDateTime& moment)
{
    return moment.toString("dd/MM/yyyy HH:mm:ss");
}
