#pragma once

#include "platform/net/Http.h"
#include "platform/net/Transfer.h"

#include <QStringList>

struct TMailServer {
    QString Host;
    int Port = 587;
    TCredentials Account = {};
    TTransferOptions Options = {};
};

struct TMailMessage {
    QString SenderAddress;
    QString SenderName;
    QStringList Recipients;
    QString Subject;
    /// Travels as "text/plain" in UTF-8.
    QString Body;
};

/// Hands one message to a relay over SMTP. The relay must offer STARTTLS: neither the password nor the message
/// ever travels in the clear. Failures, also a refused recipient, raise ENetError.
void SendMail(const TMailServer& server, const TMailMessage& message);
