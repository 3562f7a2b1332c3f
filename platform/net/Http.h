#pragma once

#include "platform/rtl/Exceptions.h"

#include <QByteArray>
#include <QList>
#include <QString>

#include <utility>

/// Header fields in the order in which they travel. Names compare without regard to case.
class THttpHeaders {
public:
    using TField = std::pair<QByteArray, QByteArray>;

    THttpHeaders() = default;
    THttpHeaders(std::initializer_list<TField> fields) : FFields(fields) {}

    void Add(const QByteArray& name, const QByteArray& value) { FFields.append({name, value}); }
    /// Replaces every field of that name.
    void Set(const QByteArray& name, const QByteArray& value);
    bool Contains(QByteArrayView name) const;
    /// The first field of that name; empty without one.
    QByteArray Value(QByteArrayView name) const;

    auto begin() const { return FFields.begin(); }
    auto end() const { return FFields.end(); }

private:
    QList<TField> FFields;
};

/// One part of a multipart form. With a FileName the peer takes it as an uploaded file.
struct TFormField {
    QString Name;
    QByteArray Value;
    QString FileName = {};
    QByteArray ContentType = {};
};

struct THttpResponse {
    int Status = 200;
    QByteArray Body = {};
    THttpHeaders Headers = {};
    /// The words after the number in the status line.
    QString Reason = {};

    bool IsSuccess() const { return Status / 100 == 2; }
    bool IsError() const { return Status >= 400; }
};

/// A peer that speaks JSON sends none: the page comes from a proxy or a login that stands in between, and its status
/// says nothing about the request.
bool IsWebPage(const THttpResponse& response);

struct TCredentials {
    QString UserName;
    QString Password;
};

/// The peer could not be reached, fell silent, or gave an answer that cannot be used.
class ENetError : public Exception {
public:
    using Exception::Exception;
};

/// No whole answer came: the peer could not be reached, fell silent or dropped the connection.
class ENoAnswer : public ENetError {
public:
    using ENetError::ENetError;
};

/// The peer answered with a status that the caller does not accept.
class EHttpError : public ENetError {
public:
    explicit EHttpError(THttpResponse response);

    int Status() const { return FResponse.Status; }
    const QByteArray& Body() const { return FResponse.Body; }
    const THttpResponse& Response() const { return FResponse; }

private:
    THttpResponse FResponse;
};
