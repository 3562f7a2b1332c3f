#pragma once

#include "platform/rtl/Object.h"

#include <QPointer>

#include <concepts>
#include <functional>
#include <memory>
#include <utility>

/// A handler of any parameter list, bound to its object. Code that binds by name works with this
/// form; all other code uses TMethodOf. Arguments are passed as an array of their addresses.
/// A handler never keeps its object alive: once that has announced its end, the handler is empty.
class TMethod {
public:
    using TArguments = void* const*;

    TMethod() = default;
    /// Equal only to its own copies.
    static TMethod FromFunction(QObject* owner, std::function<void(TArguments)> function);

    explicit operator bool() const { return FTarget && FTarget->IsAlive(); }
    bool operator==(const TMethod& other) const;
    /// Null when the handler is empty or its object is no QObject.
    QObject* Object() const;
    /// Does nothing when the handler is empty. The handler may reassign or free this very value.
    void Invoke(TArguments arguments) const;

protected:
    class TTarget {
    public:
        /// Without an owner the target never ends.
        explicit TTarget(const QObject* owner);
        virtual ~TTarget() = default;

        bool IsAlive() const { return !FOwned || (FOwner && !(FAnnouncer && FAnnouncer->IsDestroying())); }
        QObject* Owner() const { return FOwner; }
        virtual void Call(TArguments arguments) = 0;
        virtual bool Equals(const TTarget& other) const { return this == &other; }

    private:
        bool FOwned;
        QPointer<QObject> FOwner;
        const TEndAnnouncer* FAnnouncer;
    };

    explicit TMethod(std::shared_ptr<TTarget> target) : FTarget(std::move(target)) {}

private:
    friend class TMethodInfo;

    std::shared_ptr<TTarget> FTarget;
};

/// The value of an event: an object and one of its member functions, empty by default.
///
///     editor->OnChange = {this, &TView::EditorChange};
///     editor->OnChange = {this, [this](QObject*) { Refresh(); }};   // lasts as long as `this`
///     OnChange(this);                                               // nothing happens when empty
///
/// Two values are equal when object and member function are; a closure equals only its own copies.
/// Exceptions of the handler reach whoever fired the event.
template <class... Args>
class TMethodOf : public TMethod {
public:
    TMethodOf() = default;
    TMethodOf(std::nullptr_t) {}

    /// An object that is no QObject cannot be tracked: it must outlive the value.
    template <class Object, class Class>
    requires std::derived_from<Object, Class> TMethodOf(Object* object, void (Class::*member)(Args...))
        : TMethod(std::make_shared<TMemberTarget<Class>>(OwnerOf(object), object, member))
    {}

    template <class Closure>
    requires(std::invocable<Closure&, Args...> && !std::is_member_function_pointer_v<Closure>)
        TMethodOf(const QObject* owner, Closure closure)
        : TMethod(std::make_shared<TClosureTarget<Closure>>(owner, std::move(closure)))
    {}

    /// A closure without an owner: what it captures must outlive the value.
    template <class Closure>
    requires(!std::derived_from<Closure, TMethod> && std::invocable<Closure&, Args...>) TMethodOf(Closure closure)
        : TMethodOf(static_cast<const QObject*>(nullptr), std::move(closure))
    {}

    void operator()(Args... args) const
    {
        void* const addresses[] = {const_cast<void*>(static_cast<const void*>(std::addressof(args)))..., nullptr};
        Invoke(addresses);
    }

private:
    template <class Object>
    static const QObject* OwnerOf(Object* object)
    {
        if constexpr (std::is_polymorphic_v<Object>)
            return dynamic_cast<const QObject*>(object);
        else
            return nullptr;
    }

    template <class Function, size_t... Index>
    static void Apply(Function&& function, [[maybe_unused]] TArguments arguments, std::index_sequence<Index...>)
    {
        function(*static_cast<std::remove_reference_t<Args>*>(arguments[Index])...);
    }

    template <class Class>
    struct TMemberTarget final : TTarget {
        TMemberTarget(const QObject* owner, Class* instance, void (Class::*member)(Args...))
            : TTarget(owner), Instance(instance), Member(member)
        {}
        void Call(TArguments arguments) override
        {
            Apply([this](auto&... args) { (Instance->*Member)(args...); }, arguments,
                  std::index_sequence_for<Args...>());
        }
        bool Equals(const TTarget& other) const override
        {
            const auto* same = dynamic_cast<const TMemberTarget*>(&other);
            return same && same->Instance == Instance && same->Member == Member;
        }

        Class* Instance;
        void (Class::*Member)(Args...);
    };

    template <class Closure>
    struct TClosureTarget final : TTarget {
        TClosureTarget(const QObject* owner, Closure closure) : TTarget(owner), Function(std::move(closure)) {}
        void Call(TArguments arguments) override { Apply(Function, arguments, std::index_sequence_for<Args...>()); }

        Closure Function;
    };
};

/// The plainest event: its handler gets the sender.
using TNotifyEvent = TMethodOf<QObject*>;
