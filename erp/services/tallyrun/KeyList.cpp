#include "erp/services/tallyrun/KeyList.h"

#include "platform/rtl/Exceptions.h"

namespace {

void WriteEmptyValue(TJsonWriter& json, char kind)
{
    switch (kind) {
    case 't':
    case 'z': return json.Write(QString());
    case 'd': return json.Write(QDateTime());
    default: return json.Write(0);
    }
}

void WriteValue(TJsonWriter& json, char kind, const TFirebirdField& field)
{
    if (kind == 'z')
        return json.Write(field.AsString().isEmpty() ? QString("0") : field.AsString());
    if (field.IsNull())
        return WriteEmptyValue(json, kind);
    switch (kind) {
    case 'i': return json.Write(field.AsInt64());
    case 'm': return json.Write(field.AsCurrency());
    case 'r': return json.Write(field.AsFloat());
    case 'd': return json.Write(field.AsDateTime());
    default: return json.Write(field.AsString());
    }
}

} // namespace

TKeyList::TKeyList(const char* text)
{
    for (const QByteArray& entry : QByteArray(text).simplified().split(' ')) {
        const qsizetype colon = entry.indexOf(':');
        const QByteArray form = entry.mid(colon + 1);
        Assert(colon > 0 && !form.isEmpty() && QByteArray("imrdtz").contains(form[0]), "A key without its kind");
        FKeys.append({entry.first(colon), form[0], form.size() > 1 ? form.back() : '\0'});
    }
}

void TKeyList::WriteEmpty(TJsonWriter& json) const
{
    json.StartObject();
    for (const TKey& key : FKeys) {
        json.Key(key.Name);
        WriteEmptyValue(json, key.Kind);
    }
    json.EndObject();
}

TRowMembers::TColumnOf TRowMembers::OfStation(bool isMatriz)
{
    return [here = isMatriz ? 'H' : 'B'](const TKeyList::TKey& key) {
        return key.FilledAt == '\0' || key.FilledAt == here ? QString::fromLatin1(key.Name) : QString();
    };
}

TRowMembers::TRowMembers(const TKeyList& keys, const TFirebirdRows& rows, const TColumnOf& columnOf) : FKeys(keys)
{
    for (const TKeyList::TKey& key : keys.GetKeys()) {
        const QString column = columnOf(key);
        FColumns << (column.isEmpty() ? -1 : rows.ColumnIndex(column));
    }
}

void TRowMembers::Write(TJsonWriter& json, const TFirebirdRow& row) const
{
    auto column = FColumns.cbegin();
    for (const TKeyList::TKey& key : FKeys.GetKeys()) {
        json.Key(key.Name);
        *column < 0 ? WriteEmptyValue(json, key.Kind) : WriteValue(json, key.Kind, row.Field(*column));
        ++column;
    }
}

void TRowMembers::WriteObjects(TJsonWriter& json, const QList<TFirebirdRow>& rows) const
{
    if (rows.isEmpty())
        FKeys.WriteEmpty(json);
    for (const TFirebirdRow& row : rows) {
        json.StartObject();
        Write(json, row);
        json.EndObject();
    }
}

void WriteListTwice(TJsonWriter& json, QByteArrayView arrayKey, QByteArrayView listKey,
                    const std::function<void()>& items)
{
    json.Key(arrayKey);
    json.StartArray();
    json.EndArray();
    json.Key(listKey);
    json.StartArray();
    items();
    json.EndArray();
}

QByteArray RootJson(QByteArrayView listKey, const QList<TFirebirdRow>& rows,
                    const std::function<void(TJsonWriter&, const TFirebirdRow&)>& members)
{
    TJsonWriter json;
    json.StartObject();
    WriteListTwice(json, listKey, listKey, [&] {
        for (const TFirebirdRow& row : rows) {
            json.StartObject();
            members(json, row);
            json.EndObject();
        }
    });
    json.EndObject();
    return json.Text();
}

QList<TFirebirdRow> AllRows(const TFirebirdRows& rows)
{
    QList<TFirebirdRow> all;
    for (const TFirebirdRow row : rows)
        all << row;
    return all;
}

std::function<QByteArray(const TFirebirdRows&)> PlainBody(const QString& listKey, const TKeyList& keys,
                                                          TRowMembers::TColumnOf columnOf)
{
    return [listKey, &keys, columnOf](const TFirebirdRows& rows) {
        return RootJson(listKey.toLatin1(), AllRows(rows),
                        std::bind_front(&TRowMembers::Write, TRowMembers(keys, rows, columnOf)));
    };
}
