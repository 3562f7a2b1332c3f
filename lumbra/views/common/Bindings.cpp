#include "lumbra/views/common/Bindings.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/binding/PropertyBinding.h"

void BindProperties(QObject* source, QObject* target, std::initializer_list<TBoundNames> names,
                    const QString& changeEvent)
{
    for (const TBoundNames& pair : names)
        PropertyBinding().Add(source, pair.Source, target, pair.Target, changeEvent);
}

void BindEvents(QObject* source, QObject* target, std::initializer_list<TBoundNames> names)
{
    for (const TBoundNames& pair : names)
        ActionBinding().Add(source, pair.Source, target, pair.Target);
}
