#pragma once

#include "platform/rtl/Exceptions.h"

#include <QStringList>

/// A failure with named details, such as "ErrorCode" and "SQL". Names ignore case and keep the order
/// in which they were first set.
class ECustomException : public Exception {
public:
    using Exception::Exception;

    /// Empty when there is no such parameter.
    QString GetParam(const QString& name) const;
    void SetParam(const QString& name, const QString& value);
    const QStringList& GetNames() const { return FNames; }
    const QStringList& GetValues() const { return FValues; }
    /// Appends a line "name=value" for each parameter.
    void AddDataFields(QStringList& dataFields) const;

    bool GetIsFatal() const { return FIsFatal; }
    void SetIsFatal(bool value) { FIsFatal = value; }

private:
    QStringList FNames;
    QStringList FValues;
    bool FIsFatal = false;
};

/// Reports the exception being caught to the user, where it cannot be passed on to a caller.
void HandleCurrentException() noexcept;
