#pragma once

#include <QFlags>
#include <QList>
#include <QVariant>

class TField;
class TRecordBuffer;

enum TLocateOption { loCaseInsensitive = 1, loPartialKey = 2 };
Q_DECLARE_FLAGS(TLocateOptions, TLocateOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TLocateOptions)

/// What a search looks for: one value for each of some fields. Null matches only Null; otherwise a
/// record's value is converted to the type of the key's value, and one that cannot be does not match.
/// The options apply to text fields; ftString ignores trailing blanks.
class TRecordKey {
public:
    /// As many values as fields.
    TRecordKey(QList<TField*> fields, QVariantList values, TLocateOptions options = {});
    /// What the record holds in those fields.
    static TRecordKey Of(const TRecordBuffer& record, const QList<TField*>& fields);

    const QList<TField*>& GetFields() const { return FFields; }
    /// Whole numbers are 64 bits wide here, whatever they were given as.
    const QVariantList& GetValues() const { return FValues; }
    TLocateOptions GetOptions() const { return FOptions; }
    bool HasNull() const;

    bool Matches(const TRecordBuffer& record) const;

private:
    QVariant Normalize(const TField& field, const QVariant& value) const;
    QString NormalizeText(const TField& field, QString text) const;
    bool ValueMatches(const TField& field, const QVariant& value, const QVariant& key) const;

    QList<TField*> FFields;
    QVariantList FValues;
    TLocateOptions FOptions;
};

/// No value for Null, the elements of a QVariantList, else the one value.
QVariantList KeyValuesToArray(const QVariant& value);
