#pragma once

#include "platform/rtl/Exceptions.h"

#include <QObject>

#include <functional>
#include <new>

class TEndWatch;

/// The part of an object that tells its watchers of its end while the object is still whole.
/// Derive from TObject, or from TAnnouncing<QtClass> where a Qt class must be the base.
/// An object and its watchers belong to one thread.
class TEndAnnouncer {
public:
    Q_DISABLE_COPY_MOVE(TEndAnnouncer)

    /// True from the announcement on. Events and observer lists no longer call such an object.
    bool IsDestroying() const { return FDestroying; }

protected:
    TEndAnnouncer() = default;
    ~TEndAnnouncer() { AnnounceDestruction(); }

    /// Runs by itself ahead of the destructors of an object on the heap. On the stack or as a member
    /// an object has no such moment: its destructor may call this first. Only the first call counts.
    void AnnounceDestruction() noexcept;

private:
    friend class TEndWatch;

    TEndWatch* FFirstWatch = nullptr;
    TEndWatch* FLastWatch = nullptr;
    bool FDestroying = false;
};

/// A Qt class whose objects announce their end before any destructor runs, however they are deleted:
/// `class TForm : public TAnnouncing<QDialog>`.
template <class QtBase>
class TAnnouncing : public QtBase, public TEndAnnouncer {
public:
    using QtBase::QtBase;

    static void operator delete(TAnnouncing* object, std::destroying_delete_t)
    {
        object->AnnounceDestruction();
        void* memory = dynamic_cast<void*>(object);
        object->~TAnnouncing();
        ::operator delete(memory);
    }
    /// Frees the memory when a constructor throws.
    static void operator delete(void* memory) { ::operator delete(memory); }
};

/// Common base of everything that publishes properties, is observed or handles events.
/// See Rtti.h for what its published names offer.
class TObject : public TAnnouncing<QObject> {
    Q_OBJECT
public:
    Q_INVOKABLE TObject() = default;
    explicit TObject(QObject* parent) : TAnnouncing(parent) {}

    QString ClassName() const;
};

/// Calls a function once when an object ends, unless the watch is destroyed or reset first; that is
/// allowed inside the function too. Starting and ending a watch take constant time.
/// An announcing object is still whole during the call; any other QObject is only an address by then.
/// A failure of the function goes to the program's exception handler.
class TEndWatch {
public:
    Q_DISABLE_COPY_MOVE(TEndWatch)

    TEndWatch() = default;
    TEndWatch(QObject* subject, std::function<void()> onEnd) { Watch(subject, std::move(onEnd)); }
    ~TEndWatch() { Reset(); }

    /// Replaces the former subject; null watches nothing.
    void Watch(QObject* subject, std::function<void()> onEnd);
    void Reset();
    /// Null once the subject has ended, already inside the function.
    QObject* Subject() const { return FSubject; }

private:
    friend class TEndAnnouncer;

    void Fire() noexcept;

    QObject* FSubject = nullptr;
    std::function<void()> FOnEnd;
    TEndAnnouncer* FAnnouncer = nullptr;
    TEndWatch* FPrevious = nullptr;
    TEndWatch* FNext = nullptr;
    QMetaObject::Connection FDestroyedConnection;
};

/// True for an object that has announced its end.
bool IsDestroying(const QObject* object);

/// The object as a class or an interface that it must be: raises EInvalidCast. Null stays null.
template <class Target, class Source>
Target* CheckedCast(Source* object)
{
    auto* target = dynamic_cast<Target*>(object);
    if (object && !target)
        throw EInvalidCast();
    return target;
}
