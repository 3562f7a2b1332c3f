#include "platform/net/Http.h"

#include <algorithm>

namespace {

auto Named(QByteArrayView name)
{
    return [name](const THttpHeaders::TField& field) { return field.first.compare(name, Qt::CaseInsensitive) == 0; };
}

} // namespace

void THttpHeaders::Set(const QByteArray& name, const QByteArray& value)
{
    FFields.removeIf(Named(name));
    Add(name, value);
}

bool THttpHeaders::Contains(QByteArrayView name) const
{
    return std::any_of(begin(), end(), Named(name));
}

QByteArray THttpHeaders::Value(QByteArrayView name) const
{
    const auto field = std::find_if(begin(), end(), Named(name));
    return field == end() ? QByteArray() : field->second;
}

bool IsWebPage(const THttpResponse& response)
{
    QByteArrayView body = response.Body;
    const QByteArrayView byteOrderMark = "\xEF\xBB\xBF";
    if (body.startsWith(byteOrderMark))
        body = body.sliced(byteOrderMark.size());
    return body.trimmed().startsWith('<');
}

EHttpError::EHttpError(THttpResponse response)
    : ENetError(QString("HTTP/1.1 %1 %2").arg(QString::number(response.Status), response.Reason).trimmed()),
      FResponse(std::move(response))
{}
