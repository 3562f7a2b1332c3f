#pragma once

// The service locator: code asks for an interface and never names the class behind it. Main thread only.

#include "platform/rtl/Rtti.h"

#include <QPointer>

#include <functional>
#include <memory>

/// Serves every interface that its class was registered with (RegisterClass).
struct TServiceFactory {
    TClass ClassType;
    /// May answer null.
    std::function<std::shared_ptr<QObject>()> CreateService;
};

/// A factory stays registered for as long as this is kept.
using TServiceRegistration = std::shared_ptr<const TServiceFactory>;

/// Of several factories for one interface, the earliest answers.
[[nodiscard]] TServiceRegistration RegisterServiceFactory(TServiceFactory factory);

/// One object for all who ask: `RegisterService<TSettings, IUISettings, IKeyValueSettings>(&settings)`.
/// It stays its owner's, and the service is null after its end.
template <class T, class... Interfaces>
[[nodiscard]] TServiceRegistration RegisterService(T* service)
{
    RegisterClass<T, Interfaces...>();
    const auto borrow = [service = QPointer<T>(service)] {
        return std::shared_ptr<QObject>(std::shared_ptr<QObject>(), service.data());
    };
    return RegisterServiceFactory({TClass::Of<T>(), borrow});
}

/// A new object for each who asks, freed with the last reference to it.
template <class T, class... Interfaces>
[[nodiscard]] TServiceRegistration RegisterServiceClass()
{
    RegisterClass<T, Interfaces...>();
    return RegisterServiceFactory({TClass::Of<T>(), [] { return std::shared_ptr<QObject>(std::make_unique<T>()); }});
}

std::shared_ptr<QObject> TryGetService(const QString& interfaceId);
/// Raises instead of answering null.
std::shared_ptr<QObject> GetService(const QString& interfaceId);

template <class Interface>
std::shared_ptr<Interface> TryGetService()
{
    return std::dynamic_pointer_cast<Interface>(TryGetService(qobject_interface_iid<Interface*>()));
}

template <class Interface>
std::shared_ptr<Interface> GetService()
{
    const std::shared_ptr<QObject> service = GetService(qobject_interface_iid<Interface*>());
    return {service, CheckedCast<Interface>(service.get())};
}
