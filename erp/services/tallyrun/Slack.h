#pragma once

#include "erp/foundation/LogTorvale.h"
#include "erp/foundation/Settings.h"

namespace Setting {
/// The whole address of the channel's incoming webhook. Whoever knows it can post there.
inline const TSettingKey SlackWebhookToken{"Slack", "WebhookToken"};
} // namespace Setting

/// Posts to the chat channel of the people who run the receivables API. Nothing raises: a message that is lost is
/// logged, without the webhook's address.
class TTorvaleApiSlack {
public:
    TTorvaleApiSlack(const TSettings& settings, TLogTorvale& log) : FSettings(settings), FLog(log) {}

    /// In both texts, a backslash with an "n" is a line break. A long text takes several messages.
    void EnviaMensagem(QString titulo, QString mensagem) const;

private:
    bool Post(const QByteArray& json) const;

    const TSettings& FSettings;
    TLogTorvale& FLog;
};
