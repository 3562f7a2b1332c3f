#pragma once

#include "platform/rtl/Exceptions.h"

#include <functional>

template <class Signature>
class THook;

/// A routine of the platform that a program may replace once, for all its callers.
/// Replace it during start-up and restore it at the end, while no other thread runs.
template <class Result, class... Args>
class THook<Result(Args...)> {
public:
    using TRoutine = std::function<Result(Args...)>;

    explicit THook(TRoutine original) : FOriginal(std::move(original)) {}

    void Redirect(TRoutine replacement)
    {
        Assert(!FReplacement, "RedirectCode: Another hook is already installed");
        FReplacement = std::move(replacement);
    }
    void Restore() { FReplacement = nullptr; }

    Result operator()(Args... args) const
    {
        return (FReplacement ? FReplacement : FOriginal)(std::forward<Args>(args)...);
    }

private:
    TRoutine FOriginal;
    TRoutine FReplacement;
};
