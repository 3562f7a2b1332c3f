#pragma once

#include "erp/foundation/json/JsonWriter.h"
#include "platform/firebird/Rows.h"

/// The keys of one kind of object in the API's messages, in their order. An object carries all of them.
///
/// They are read from a text such as "REC_COD:i REC_DOC:t/H MOV_GUID:i/B _id:t/-". The letter is the kind: i integer,
/// m money, r real, d date-time, t text, z text that is "0" when its column is empty. A key is filled from the column
/// of its name: with "/H" only at the head office, with "/B" only at a branch, with "/-" never.
class TKeyList {
public:
    struct TKey {
        QByteArray Name;
        char Kind;
        /// 'H', 'B', '-', or 0 for everywhere.
        char FilledAt;
    };

    explicit TKeyList(const char* text);

    const QList<TKey>& GetKeys() const { return FKeys; }

    /// An object whose keys have the empty values of their kinds.
    void WriteEmpty(TJsonWriter& json) const;

private:
    QList<TKey> FKeys;
};

/// Writes the rows of one result as the members of objects. It looks each column up once, and raises when one is
/// missing. The key list must outlive it.
class TRowMembers {
public:
    /// The column that fills a key; empty for none.
    using TColumnOf = std::function<QString(const TKeyList::TKey&)>;

    /// The columns of the keys' own names, as far as that kind of station fills them.
    static TColumnOf OfStation(bool isMatriz);

    TRowMembers(const TKeyList& keys, const TFirebirdRows& rows, const TColumnOf& columnOf = OfStation(true));

    void Write(TJsonWriter& json, const TFirebirdRow& row) const;
    /// An object for each row. The API wants one empty object in the place of none.
    void WriteObjects(TJsonWriter& json, const QList<TFirebirdRow>& rows) const;

private:
    const TKeyList& FKeys;
    /// For each key; below 0 for one that stays empty.
    QList<qsizetype> FColumns;
};

/// A list as the API expects it, twice: empty under `arrayKey`, then under `listKey` with what `items` writes.
void WriteListTwice(TJsonWriter& json, QByteArrayView arrayKey, QByteArrayView listKey,
                    const std::function<void()>& items);

/// The body of a request: one list with an object for each row, whose members `members` writes.
QByteArray RootJson(QByteArrayView listKey, const QList<TFirebirdRow>& rows,
                    const std::function<void(TJsonWriter&, const TFirebirdRow&)>& members);

QList<TFirebirdRow> AllRows(const TFirebirdRows& rows);

/// Makes the bodies for objects that hold no lists: one object for each row of a result.
std::function<QByteArray(const TFirebirdRows&)>
PlainBody(const QString& listKey, const TKeyList& keys, TRowMembers::TColumnOf columnOf = TRowMembers::OfStation(true));
