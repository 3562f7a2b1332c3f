#include "platform/rtl/Exceptions.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/TypeName.h"

Exception::Exception(QString message, std::exception_ptr inner)
    : FMessage(std::move(message)), FUtf8(FMessage.toUtf8()), FInner(std::move(inner))
{}

QString Exception::ClassName() const
{
    return PlainTypeName(typeid(*this));
}

QString ExceptionMessage(const std::exception& failure)
{
    if (const auto* ours = dynamic_cast<const Exception*>(&failure))
        return ours->Message();
    return dynamic_cast<const std::bad_alloc*>(&failure) ? "Out of memory" : QString::fromUtf8(failure.what());
}

QString ExceptionMessage(const std::exception_ptr& failure)
{
    if (!failure)
        return {};
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& known) {
        return ExceptionMessage(known);
    } catch (...) {
        return "Unknown failure";
    }
}

void FailAssertion(const QString& message)
{
    throw EAssertionFailed(message);
}

void FailListIndex(qint64 index)
{
    throw EListError(Format("List index out of bounds (%d)", index));
}
