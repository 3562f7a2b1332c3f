#include "lumbra/core/Exceptions.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

namespace {

qsizetype IndexOfName(const QStringList& names, const QString& name)
{
    for (qsizetype i = 0; i < names.size(); ++i) {
        if (SameText(names[i], name))
            return i;
    }
    return -1;
}

} // namespace

QString ECustomException::GetParam(const QString& name) const
{
    return FValues.value(IndexOfName(FNames, name));
}

void ECustomException::SetParam(const QString& name, const QString& value)
{
    if (const qsizetype index = IndexOfName(FNames, name); index >= 0) {
        FValues[index] = value;
        return;
    }
    FNames.append(name);
    FValues.append(value);
}

void ECustomException::AddDataFields(QStringList& dataFields) const
{
    for (qsizetype i = 0; i < FNames.size(); ++i)
        dataFields.append(FNames[i] + u'=' + FValues[i]);
}

void HandleCurrentException() noexcept
{
    HandleException(std::current_exception());
}
