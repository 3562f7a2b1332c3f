#pragma once

#include <QByteArray>
#include <QString>

#include <exception>

/// Base of every failure that the programs raise: a message for the user and, when it wraps another
/// failure, that one. Thrown by value, caught by reference. A new kind needs nothing but
/// `using Exception::Exception;`: its class name is found by itself.
class Exception : public std::exception {
public:
    explicit Exception(QString message, std::exception_ptr inner = nullptr);

    const QString& Message() const { return FMessage; }
    QString ClassName() const;
    /// Null when this failure wraps no other.
    std::exception_ptr Inner() const { return FInner; }
    const char* what() const noexcept override { return FUtf8.constData(); }

private:
    QString FMessage;
    QByteArray FUtf8;
    std::exception_ptr FInner;
};

/// Ends an operation silently, because the user cancelled it: the exception handler never sees it.
class EAbort : public Exception {
public:
    explicit EAbort(QString message = "Operation aborted") : Exception(std::move(message)) {}
};

class EAssertionFailed : public Exception {
public:
    using Exception::Exception;
};

class EInvalidCast : public Exception {
public:
    explicit EInvalidCast(QString message = "Invalid class typecast") : Exception(std::move(message)) {}
};

class EConvertError : public Exception {
public:
    using Exception::Exception;
};

class EListError : public Exception {
public:
    using Exception::Exception;
};

class EClassNotFound : public Exception {
public:
    using Exception::Exception;
};

class EStreamError : public Exception {
public:
    using Exception::Exception;
};

class EDatabaseError : public Exception {
public:
    using Exception::Exception;
};

/// The message of any failure, also of one from the standard library.
QString ExceptionMessage(const std::exception& failure);
QString ExceptionMessage(const std::exception_ptr& failure);

[[noreturn]] void FailAssertion(const QString& message);
[[noreturn]] void FailListIndex(qint64 index);

/// Raises EAssertionFailed, in release builds too.
inline void Assert(bool condition, const char* message = "Assertion failure")
{
    if (!condition) [[unlikely]]
        FailAssertion(QString::fromUtf8(message));
}

inline void Assert(bool condition, const QString& message)
{
    if (!condition) [[unlikely]]
        FailAssertion(message);
}

/// Raises EListError unless 0 <= index < count.
inline void CheckIndex(qint64 index, qint64 count)
{
    if (index < 0 || index >= count) [[unlikely]]
        FailListIndex(index);
}
