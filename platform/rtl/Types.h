#pragma once

// Types that only rename another, so that editors and comparers can be chosen by a property's declared
// type. Any Q_GADGET whose only property is its value works this way: properties of such a type have
// the kind of that value and are read and written as it.

#include <QObject>
#include <QString>

struct TFileName {
    Q_GADGET
    Q_PROPERTY(QString Value MEMBER Value)
public:
    TFileName(QString value = {}) : Value(std::move(value)) {}
    operator const QString&() const { return Value; }
    bool operator==(const TFileName&) const = default;

    QString Value;
};

struct TDirectoryName {
    Q_GADGET
    Q_PROPERTY(QString Value MEMBER Value)
public:
    TDirectoryName(QString value = {}) : Value(std::move(value)) {}
    operator const QString&() const { return Value; }
    bool operator==(const TDirectoryName&) const = default;

    QString Value;
};

/// A colour as it is stored: 0x00BBGGRR, or one of the special numbers that the windows define.
struct TColor {
    Q_GADGET
    Q_PROPERTY(int Value MEMBER Value)
public:
    constexpr TColor() = default;
    constexpr explicit TColor(int value) : Value(value) {}
    bool operator==(const TColor&) const = default;

    int Value = 0;
};
