#include "erp/foundation/DiagnosticFiles.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QDir>

void TDiagnosticFiles::Write(const QString& name, const QByteArray& content) const
{
    FLog.Attempt([&] {
        // When the folder cannot be made, writing says why.
        QDir().mkpath(FFolder);
        WriteFileBytes(JoinPath(FFolder, name), content, PrivateToGroup);
    });
}

void TDiagnosticFiles::WriteLines(const QString& name, const QStringList& lines) const
{
    Write(name, (lines.join(CrLf) + CrLf).toUtf8());
}
