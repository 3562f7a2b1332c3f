#include "platform/rtl/Method.h"

TMethod::TTarget::TTarget(const QObject* owner)
    : FOwned(owner != nullptr), FOwner(const_cast<QObject*>(owner)),
      FAnnouncer(dynamic_cast<const TEndAnnouncer*>(owner))
{}

TMethod TMethod::FromFunction(QObject* owner, std::function<void(TArguments)> function)
{
    struct TFunctionTarget final : TTarget {
        using TTarget::TTarget;
        void Call(TArguments arguments) override { Function(arguments); }

        std::function<void(TArguments)> Function;
    };
    auto target = std::make_shared<TFunctionTarget>(owner);
    target->Function = std::move(function);
    return TMethod(std::move(target));
}

bool TMethod::operator==(const TMethod& other) const
{
    if (!*this || !other)
        return !*this && !other;
    return FTarget->Equals(*other.FTarget);
}

QObject* TMethod::Object() const
{
    return *this ? FTarget->Owner() : nullptr;
}

void TMethod::Invoke(TArguments arguments) const
{
    if (!*this)
        return;
    const std::shared_ptr<TTarget> keptDuringCall = FTarget;
    keptDuringCall->Call(arguments);
}
