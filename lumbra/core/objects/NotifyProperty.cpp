#include "lumbra/core/objects/NotifyProperty.h"

#include "lumbra/core/logging/Logging.h"

void TNotifyPropertyChanged::NotifyPropertyChanged(const QString& propertyName)
{
    const auto trace = TLogging::BeginProc("TNotifyPropertyChanged.NotifyPropertyChanged_1");
    if (!FOnPropertyChanged.IsEmpty())
        NotifyPropertyChanged(this, propertyName);
}

void TNotifyPropertyChanged::NotifyPropertyChanged(QObject* sender, const QString& propertyName)
{
    const auto trace = TLogging::BeginProc("TNotifyPropertyChanged.NotifyPropertyChanged_2");
    FOnPropertyChanged.Notify(sender, propertyName);
}

void TNotifyPropertyChanged::AddObserver(const TPropertyChangedEvent& observer)
{
    FOnPropertyChanged.Add(observer);
}

void TNotifyPropertyChanged::RemoveObserver(const TPropertyChangedEvent& observer)
{
    if (IsObjectValid(this, "", "TNotifyPropertyChanged.RemoveObserver"))
        FOnPropertyChanged.Remove(observer);
}
