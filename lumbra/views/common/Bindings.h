#pragma once

#include <QString>

#include <initializer_list>

// The forms in which view factories write down their bindings. A name that doesn't exist raises EBindingException.

class QObject;

/// A property or an event of the source and its counterpart in the target, by default one of the same name.
struct TBoundNames {
    TBoundNames(const char* name) : Source(name), Target(name) {}
    TBoundNames(const char* source, const char* target) : Source(source), Target(target) {}

    const char* Source;
    const char* Target;
};

/// Each property is copied at once, in this order, and again after each change.
void BindProperties(QObject* source, QObject* target, std::initializer_list<TBoundNames> names,
                    const QString& changeEvent = {});
/// Each event calls a published method.
void BindEvents(QObject* source, QObject* target, std::initializer_list<TBoundNames> names);
