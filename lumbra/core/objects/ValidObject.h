#pragma once

#include "platform/rtl/Object.h"

#include <QAnyStringView>

/// An object of which anyone can ask whether it still exists. The answer comes from a registry of live
/// addresses, so a dangling pointer is never read; a new object at the same address passes for the old one.
/// This is a diagnostic aid: a reference that may outlive its object is a QPointer.
class TValidObject : public TObject {
    Q_OBJECT
public:
    Q_INVOKABLE TValidObject();
    ~TValidObject() override;
};

/// Why the object must not be used, naming its expected class and the asking routine. Empty for a live
/// object and for null.
QString CheckValidObject(const TValidObject* object, QAnyStringView className, QAnyStringView context);

/// Logs the reason when the answer is false.
bool IsObjectValid(const TValidObject* object, QAnyStringView className, QAnyStringView context);
void CheckObjectValid(const TValidObject* object, QAnyStringView className, QAnyStringView context);
