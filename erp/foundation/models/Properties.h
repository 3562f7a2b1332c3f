#pragma once

// The members of a table model. They are assigned and read like plain values; one that is not set reads as 0, an
// empty text, an invalid date or its enumeration's fallback.

#include "erp/foundation/models/ControleMovto.h"

#include <deque>

/// One column of a table model: it takes the model's next slot, and keeps its value there.
class TColumnProperty {
public:
    using TRule = TControleMovto::TRule;

    TColumnProperty(TControleMovto& model, QByteArray column, TRule rule = TRule::Always);
    Q_DISABLE_COPY_MOVE(TColumnProperty)

    QString Column() const { return FModel.FSlots[FSlot].Column; }

protected:
    ~TColumnProperty() = default;

    const TSlotValue& Value() const { return FModel.FSlots[FSlot].Value; }
    /// Follows the column's rule.
    void Store(TSlotValue value);
    /// The largest value of this column plus one.
    int NextValue(const QString& where) const { return FModel.GeraMaxCodigoWhere(Column(), where); }

private:
    TControleMovto& FModel;
    size_t FSlot;
};

/// T is int, double, Currency, QDateTime or QString. An invalid date is written as null.
template <class T>
class TProperty : public TColumnProperty {
public:
    using TColumnProperty::TColumnProperty;

    void operator=(const T& value) { Store(value); }
    void operator=(const TProperty& other) { Store(other.Get()); }
    void operator=(QDate day) requires std::same_as<T, QDateTime> { Store(day.startOfDay(Qt::UTC)); }

    T Get() const { return std::holds_alternative<T>(Value()) ? std::get<T>(Value()) : T(); }
    operator T() const { return Get(); }
};

/// Assigning a value without a code changes nothing.
template <class TEnum>
class TEnumProperty : public TColumnProperty {
public:
    using TCodes = TCodeTable<TEnum>;

    TEnumProperty(TControleMovto& model, const char* column, const TCodes& codes)
        : TEnumProperty(model, column, [&codes] { return &codes; })
    {}
    /// For codes that depend on another column.
    TEnumProperty(TControleMovto& model, const char* column, std::function<const TCodes*()> codes)
        : TColumnProperty(model, column), FCodes(std::move(codes))
    {}

    void operator=(TEnum value)
    {
        if (const TSlotValue* code = FCodes()->CodeOf(value))
            Store(*code);
    }
    void operator=(const TEnumProperty& other) { *this = other.Get(); }

    TEnum Get() const { return FCodes()->ValueOf(Value()); }
    operator TEnum() const { return Get(); }

private:
    std::function<const TCodes*()> FCodes;
};

/// A number that counts within the rows that agree in some other columns. Assigning 0 or less asks the database
/// for the next one at once.
class TSequenceProperty : public TProperty<int> {
public:
    TSequenceProperty(TControleMovto& model, const char* column, std::vector<const TProperty<int>*> scope)
        : TProperty(model, column), FScope(std::move(scope))
    {}

    void operator=(int value);

private:
    std::vector<const TProperty<int>*> FScope;
};

/// A text that, when it is assigned the empty text, takes those of some other columns, with blanks between them.
class TJoinedProperty : public TProperty<QString> {
public:
    TJoinedProperty(TControleMovto& model, const char* column, std::vector<const TProperty<QString>*> parts)
        : TProperty(model, column), FParts(std::move(parts))
    {}

    void operator=(const QString& value);

private:
    std::vector<const TProperty<QString>*> FParts;
};

/// A product has up to this many sizes. Their positions count from 1.
inline constexpr int SizeCount = 14;

/// The column of a size: "PEI_Q" and 2 give "PEI_Q02". Raises for a position that no size has.
QString SizeColumn(const QString& prefix, int position);

/// One column for each size.
template <class T>
class TSizeProperties {
public:
    TSizeProperties(TControleMovto& model, const QString& prefix)
    {
        for (int position = 1; position <= SizeCount; ++position)
            FSizes.emplace_back(model, SizeColumn(prefix, position).toLatin1());
    }

    /// By position, from 1.
    TProperty<T>& operator[](int position)
    {
        CheckIndex(position - 1, SizeCount);
        return FSizes[size_t(position - 1)];
    }

private:
    std::deque<TProperty<T>> FSizes;
};
