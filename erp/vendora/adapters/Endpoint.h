#pragma once

// What the clients of the shops have in common.

#include "erp/foundation/json/JsonDTO.h"
#include "erp/vendora/adapters/Shop.h"

/// The headers by which the shops know this program.
THttpHeaders JsonClientHeaders(const QByteArray& contentType = "application/json");

/// A request about orders, for which a shop gets 30 seconds. Any status but 200 raises EHttpError.
THttpResponse AskShop(TShopSession& session, const THttpRequest& request);

/// GETs a path below the shop's address. An answer that is not such a message raises EConvertError.
template <class TMessage>
TMessage GetMessage(TShopSession& session, const QString& path)
{
    return FromJson<TMessage>(AskShop(session, {"GET", session.Settings.URL + path}).Body);
}

/// For the part without which an answer is not the expected one; raises EConvertError when it is missing.
template <class T>
const T& Required(const std::optional<T>& member, const QString& key)
{
    if (!member)
        throw EConvertError("The answer has no \"" + key + '"');
    return *member;
}

/// The shop gave no answer at all, as against a wrong or an unwelcome one.
bool IsSilence(const std::exception& failure);
