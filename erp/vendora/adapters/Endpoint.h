#pragma once

// What the clients of the shops have in common.

#include "erp/foundation/json/JsonDTO.h"
#include "erp/vendora/adapters/Shop.h"

/// The headers by which the shops know this program.
THttpHeaders JsonClientHeaders(const QByteArray& contentType = "application/json");

/// What a question is about: a shop gets 30 seconds for orders, and the usual time for a page of products.
enum class TSubject { Orders, Products };

/// Any status but 200 raises EHttpError.
THttpResponse AskShop(TShopSession& session, const THttpRequest& request, TSubject subject = TSubject::Orders);

/// "&name=value" for the end of a query; nothing for an empty value.
QString OptionalParameter(const QString& name, const QString& value);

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

/// The status is 200 or 201, with which a shop says that it has taken something, and no web page came instead.
bool IsAccepted(const THttpResponse& response);
/// Raises EHttpError for any other.
THttpResponse RequireAccepted(THttpResponse response);

/// Each line ends with CR LF.
QByteArray BodyOfLines(const QStringList& lines);

template <class TMessage>
QByteArray BodyOf(const TMessage& message)
{
    return AsJson(message) + "\r\n";
}

/// Those who read the logs and mails know each shop's refusals by their blanks.
enum class TRefusalLayout { Aligned, AlignedFlush, Compact, OneLine };

/// The status, the message and the shop's own words.
QString DescribeRefusal(const EHttpError& refusal, TRefusalLayout layout);

/// A refusal in that layout. Any other failure as "Erro: …", behind the operation's text and the last status if there
/// is such a text.
QString DescribeFailure(const TShopSession& session, const std::exception& failure, TRefusalLayout layout,
                        const QString& operation = {});

/// Replaces each "\u" with four hexadecimal digits by its character.
QString DecodificaUnicode(const QString& text);

/// The shop gave no answer at all, as against a wrong or an unwelcome one.
bool IsSilence(const std::exception& failure);
