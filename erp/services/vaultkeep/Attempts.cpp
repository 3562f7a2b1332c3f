#include "erp/services/vaultkeep/Attempts.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

#include <QFile>
#include <QScopeGuard>

// A mark is empty while the work is under way. Later it holds the time at which its failure was given, so that a
// restart neither gives it again nor forgets the pause after it.

std::optional<QString> TAttempts::FailureOf(int codigo, const QString& subject, const std::function<void()>& work) const
{
    FContext.AbortIfStopping();
    const QString mark = MarkOf(codigo);
    const bool killed = QFile::exists(mark) && !KilledAt(codigo).isValid();
    const QByteArray content = killed ? FContext.Now().toUTC().toString(Qt::ISODate).toLatin1() : QByteArray();
    auto removeMark = qScopeGuard([&] { QFile::remove(mark); });
    // A full disk is no reason to make no backup, nor to give the same failure for ever.
    const bool marked =
        FContext.Thread.GetFrame().GetLog().Attempt([&] { WriteFileBytes(mark, content, PrivateToGroup); });
    if (!killed)
        return FContext.FailureOf(work);

    if (marked)
        removeMark.dismiss();
    const QString failure =
        Format("The service was killed during the %s of %s. Is there enough memory?", FStep, subject);
    FContext.Log(failure);
    return failure;
}

void TAttempts::Forget(int codigo) const
{
    QFile::remove(MarkOf(codigo));
}

QDateTime TAttempts::KilledAt(int codigo) const
{
    QDateTime moment;
    if (QFile::exists(MarkOf(codigo)))
        FContext.FailureOf([&] { moment = QDateTime::fromString(ReadFileBytes(MarkOf(codigo)), Qt::ISODate); });
    return moment;
}

QString TAttempts::MarkOf(int codigo) const
{
    return Format("%svaultkeep.%s-%d.attempt", FContext.Settings().GetHome(), FStep, codigo);
}
