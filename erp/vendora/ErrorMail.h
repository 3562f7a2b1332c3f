#pragma once

#include "erp/foundation/frame/ServiceFrame.h"
#include "erp/vendora/Options.h"

namespace Setting {
inline const TSettingKey MailRelay{"Mail", "Relay"};
inline const TSettingKey MailPort{"Mail", "Port", "587"};
/// Its password comes from the central web service.
inline const TSettingKey MailAccount{"Mail", "Account"};
/// Replaces the domain of the sender's address.
inline const TSettingKey MailDomain{"Mail", "Domain"};
/// A PEM file, for a relay whose certificate the system does not know.
inline const TSettingKey MailAuthority{"Mail", "CertificateAuthority"};
} // namespace Setting

/// Tells the maker's support that something has failed, at most once an hour. It lives as long as the service, on
/// its thread. Nothing raises: its own failures go to the log.
class TErrorMail {
public:
    /// Where it happened.
    struct TPlace {
        const TModelEstacao& Estacao;
        TFirebirdConnection& Erp;
        /// Of the shop; empty outside any.
        QString Url;
    };

    TErrorMail(TServiceFrame& frame, const TVendoraOptions& options) : FFrame(frame), FOptions(options) {}

    /// Asks the central web service for sender and recipients; while it fails, the last ones stay.
    void ReadAddresses();
    void EnviaEmailErro(const TPlace& place, const QString& text);

private:
    bool IsDue();
    void Send(const QString& body) const;
    QString Body(const TPlace& place, const QString& text) const;
    QStringList BranchLines(const TPlace& place) const;

    TServiceFrame& FFrame;
    const TVendoraOptions& FOptions;
    QString FEmailEnvia;
    QString FEnviaPassword;
    QString FEmailRecebe;
    QDateTime FUltimoEmail;
};
