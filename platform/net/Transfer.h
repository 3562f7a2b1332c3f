#pragma once

#include <QString>

#include <chrono>
#include <functional>

/// Bytes moved so far by one request. A total is 0 while it is unknown.
struct TTransferProgress {
    qint64 Sent = 0;
    qint64 TotalToSend = 0;
    qint64 Received = 0;
    qint64 TotalToReceive = 0;
};

/// How long a client waits for its peer, and whom it trusts. Certificates are always checked.
struct TTransferOptions {
    /// Counts only time in which no byte moves, so that a slow line may take as long as it needs. Zero: no limit.
    std::chrono::milliseconds Timeout = std::chrono::minutes(1);
    /// Asked at least once a second, on the transferring thread; true ends the transfer with ENoAnswer.
    std::function<bool()> IsCancelled = {};
    /// An exception that it raises ends the transfer and reaches the caller.
    std::function<void(const TTransferProgress&)> OnProgress = {};
    /// A PEM file with the authority of a private server; empty for those of the system.
    QString CertificateAuthorityFile = {};
};
