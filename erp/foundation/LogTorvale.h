#pragma once

#include "erp/foundation/EnumSistema.h"

#include <QStringList>

#include <functional>
#include <mutex>

/// The one log file of a program, which `overseer` shows to the user. It holds the current run only: the
/// first line replaces the file, and so does the first one after the file has passed about 1 MB.
/// A program has one writer for all its threads. Nothing raises: what cannot be written waits for the next line.
class TLogTorvale {
public:
    TLogTorvale(const QString& diretorio, TEnumSistema sistema);

    /// Adds "dd/mm/yyyy hh:mm:ss -> " and the message, cut to 254 bytes of UTF-8.
    void Registra(const QString& value) { RegistraTodas({value}); }
    /// Much faster than a call for each, when there are thousands.
    void RegistraTodas(const QStringList& values);
    /// For an error that must not lose its end: it takes several lines, up to some 4 KB.
    void RegistraLonga(const QString& value);

    /// The edge of a piece of work: its failure is logged, after the prefix, and the answer is false.
    bool Attempt(const std::function<void()>& work, const QString& prefix = {});

private:
    void WritePending();

    const QString FFileName;
    std::mutex FMutex;
    QByteArray FPending;
    bool FReplaceFile = true;
};
