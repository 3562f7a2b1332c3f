#include "lumbra/core/ServiceLocator.h"

#include "lumbra/core/values/GUIDVariant.h"

#include <vector>

namespace {

std::vector<std::weak_ptr<const TServiceFactory>> Factories;

QString IdentityText(const QString& interfaceId)
{
    const QUuid identity = QUuid::fromString(interfaceId);
    return identity.isNull() ? interfaceId : GUIDToString(identity);
}

} // namespace

TServiceRegistration RegisterServiceFactory(TServiceFactory factory)
{
    std::erase_if(Factories, [](const auto& registered) { return registered.expired(); });
    auto registration = std::make_shared<const TServiceFactory>(std::move(factory));
    Factories.push_back(registration);
    return registration;
}

std::shared_ptr<QObject> TryGetService(const QString& interfaceId)
{
    for (const auto& registered : Factories) {
        const TServiceRegistration factory = registered.lock();
        if (factory && factory->ClassType.Supports(interfaceId))
            return factory->CreateService();
    }
    return nullptr;
}

std::shared_ptr<QObject> GetService(const QString& interfaceId)
{
    if (auto service = TryGetService(interfaceId))
        return service;
    throw Exception("Service factory not found for " + IdentityText(interfaceId));
}
