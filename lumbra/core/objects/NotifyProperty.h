#pragma once

#include "lumbra/core/objects/ValidObject.h"
#include "platform/rtl/Observers.h"

#include <type_traits>

/// Its handler gets the sender and the property's name.
using TPropertyChangedEvent = TMethodOf<QObject*, const QString&>;

class INotifyPropertyChanged {
public:
    virtual ~INotifyPropertyChanged() = default;
    virtual void NotifyPropertyChanged(QObject* sender, const QString& propertyName) = 0;
    /// A handler that is there already is not added again. An observer that ends need not remove itself.
    virtual void AddObserver(const TPropertyChangedEvent& observer) = 0;
    virtual void RemoveObserver(const TPropertyChangedEvent& observer) = 0;
};
Q_DECLARE_INTERFACE(INotifyPropertyChanged, "{0ACCB905-CF8D-4E86-B0E5-552BC7D4DE4F}")

/// Base of settings, schema items and view models: tells its observers when a property has changed.
/// A handler may remove observers and free the sender; its exception ends the notification and reaches
/// the code that made the change. Main thread only.
class TNotifyPropertyChanged : public TValidObject, public INotifyPropertyChanged {
    Q_OBJECT
    Q_INTERFACES(INotifyPropertyChanged)
public:
    Q_INVOKABLE TNotifyPropertyChanged() = default;

    virtual void NotifyPropertyChanged(const QString& propertyName);
    void NotifyPropertyChanged(QObject* sender, const QString& propertyName) override;
    void AddObserver(const TPropertyChangedEvent& observer) final;
    void RemoveObserver(const TPropertyChangedEvent& observer) final;

protected:
    /// The usual setter: stores a value that differs, notifies, and answers whether it did.
    template <class T>
    bool ChangeProperty(T& field, const std::type_identity_t<T>& value, QAnyStringView propertyName)
    {
        if (field == value)
            return false;
        field = value;
        NotifyPropertyChanged(propertyName.toString());
        return true;
    }

private:
    TObserverList<TPropertyChangedEvent> FOnPropertyChanged;
};

namespace Published {

template <class T>
concept Renames = std::is_class_v<typename T::TStoredAs>;

template <class T>
struct TStorage {
    using Type = T;
};

/// A type that only renames another may say, as TStoredAs, that fields and accessors use the other.
template <Renames T>
struct TStorage<T> {
    using Type = typename T::TStoredAs;
};

template <class T, class Stored = typename TStorage<T>::Type>
using TPassed = std::conditional_t<std::is_scalar_v<Stored>, Stored, const Stored&>;

} // namespace Published

/// A plain property of a TNotifyPropertyChanged, in one line among the Q_PROPERTY lines: GetName, SetName, which
/// notifies, and the field FName, which starts empty or as 0. What follows it in the class is private.
// clang-format off
#define PUBLISHED(Declared, Name)                                                                                      \
    Q_PROPERTY(Declared Name READ Get##Name WRITE Set##Name)                                                           \
public:                                                                                                                \
    Published::TPassed<Declared> Get##Name() const { return F##Name; }                                                 \
    void Set##Name(Published::TPassed<Declared> value) { ChangeProperty(F##Name, value, #Name); }                      \
private:                                                                                                               \
    Published::TStorage<Declared>::Type F##Name{};
// clang-format on
