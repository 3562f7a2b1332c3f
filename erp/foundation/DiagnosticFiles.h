#pragma once

#include "erp/foundation/LogTorvale.h"

/// A folder in which a service leaves its last message or answer for whoever looks into a problem. The files hold
/// customers' data, so only the group can read them. Any thread may call. A failure is logged and changes no result.
class TDiagnosticFiles {
public:
    TDiagnosticFiles(QString folder, TLogTorvale& log) : FFolder(std::move(folder)), FLog(log) {}

    /// Replaces the file; the folder is made if it is missing.
    void Write(const QString& name, const QByteArray& content) const;
    void WriteLines(const QString& name, const QStringList& lines) const;

private:
    QString FFolder;
    TLogTorvale& FLog;
};
