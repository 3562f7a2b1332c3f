#include "lumbra/dataio/migration/DataMigration.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"

namespace {

struct TRegistration {
    TDataMigrationServiceClass ServiceClass;
    TClass SourceClass;
    TClass DestClass;
};

QList<TRegistration>& Registry()
{
    static QList<TRegistration> registry;
    return registry;
}

} // namespace

void TDataMigrationService::SetSource(QObject* value)
{
    Assert(!value || ClassOf(value).InheritsFrom(SourceClass()), "The source of a transfer is of the wrong class");
    FSource = value;
}

void TDataMigrationService::SetDest(QObject* value)
{
    Assert(!value || ClassOf(value).InheritsFrom(DestClass()), "The destination of a transfer is of the wrong class");
    FDest = value;
}

void TDataMigrationService::RunAndReport(const TDataMigrationOptions& options, const std::function<void()>& work)
{
    Assert(FSource && FDest, "A transfer needs a source and a destination");
    FAborted = false;
    try {
        work();
    } catch (const EAbort&) {
        FAborted = true;
    } catch (const std::exception& failure) {
        OnTransferError(this, ExceptionMessage(failure));
        if (!options.HideExceptions)
            throw;
        return;
    }
    OnTransferComplete(this);
}

bool TDataMigrationService::DoCheckAbort()
{
    if (!FAborted)
        OnCheckAbort(this, FAborted);
    return FAborted;
}

void TDataMigrationService::StopIfAborted()
{
    if (DoCheckAbort())
        throw EAbort();
}

void TDataMigrationService::DoLog(const char* text, const QString& name)
{
    OnLog(this, name.isEmpty() ? Localize(text) : Localize(text) + ": " + name);
}

void RegisterDataMigrationService(TDataMigrationServiceClass serviceClass)
{
    if (std::ranges::count(Registry(), serviceClass, &TRegistration::ServiceClass) > 0)
        return;
    const std::unique_ptr<TDataMigrationService> service = serviceClass();
    if (FindDataMigrationService(service->SourceClass(), service->DestClass()).Distance == 0)
        throw Exception("Data migration Service already registered");
    Registry().append({serviceClass, service->SourceClass(), service->DestClass()});
}

void ClearDataMigrationServices()
{
    Registry().clear();
}

TFoundMigrationService FindDataMigrationService(TClass sourceClass, TClass destClass)
{
    TFoundMigrationService best;
    for (const TRegistration& entry : std::as_const(Registry())) {
        if (!sourceClass.InheritsFrom(entry.SourceClass) || !destClass.InheritsFrom(entry.DestClass))
            continue;
        const int distance = ClassDistance(sourceClass, entry.SourceClass) + ClassDistance(destClass, entry.DestClass);
        if (!best.ServiceClass || distance < best.Distance)
            best = {entry.ServiceClass, distance};
    }
    return best;
}

int ClassDistance(TClass descendant, TClass ancestor)
{
    Assert(descendant.InheritsFrom(ancestor), "The class has no such ancestor");
    int distance = 0;
    for (; descendant != ancestor; descendant = descendant.Parent())
        ++distance;
    return distance;
}
