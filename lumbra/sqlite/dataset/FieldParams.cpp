#include "lumbra/sqlite/dataset/FieldParams.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

namespace {

TRowKey ReadKey(const TDLDataSet& dataSet, QVariant (*valueOf)(const TField&))
{
    TRowKey key{SplitIdentifierList(dataSet.GetOriginKeyFieldNames(), u';'), {}};
    for (const TField* field : dataSet.GetKeyFields())
        key.Values.append(valueOf(*field));
    if (const auto* statement = qobject_cast<const TDLSQLDataSet*>(&dataSet))
        key.Collations = statement->GetKeyCollations();
    Assert(key.Columns.isEmpty() || key.Columns.size() == key.Values.size(), "Key fields and columns do not match");
    return key;
}

} // namespace

QString TRowKey::WhereClause() const
{
    QString clause;
    for (qsizetype index = 0; index < Columns.size(); ++index) {
        clause += index == 0 ? u"where " : u" and ";
        clause += QuoteName(Columns[index]);
        clause += VarIsNull(Values[index]) ? u" is ?" : u" = ?";
        if (const QString collation = Collations.value(index); !collation.isEmpty())
            clause += " collate " + QuoteName(collation);
    }
    return clause;
}

void TRowKey::Require(const QString& column, const QVariant& value)
{
    Collations.resize(Columns.size());
    Collations.append("BINARY");
    Columns.append(column);
    Values.append(value);
}

QVariant ValueToParam(TFieldType type, const QVariant& value, const TStorageOptions& options)
{
    if (std::optional<QVariant> stored = ToStoredValue(type, value, options))
        return *stored;
    throw ESQLiteException(Localize("Unsupported field type in BindParams: ") + FieldTypeName(type));
}

QVariant FieldToParam(const TField& field)
{
    if (auto* dataSet = qobject_cast<TDLSQLDataSet*>(field.GetDataSet()))
        return dataSet->GetActualValue(field);
    return ValueToParam(field.GetDataType(), field.GetAsVariant(), StorageOptions());
}

QVariant OldFieldToParam(const TField& field)
{
    if (auto* dataSet = qobject_cast<TDLSQLDataSet*>(field.GetDataSet()))
        return dataSet->GetActualOldValue(field);
    return ValueToParam(field.GetDataType(), field.GetOldValue(), StorageOptions());
}

QString FieldOriginName(const TField& field)
{
    return field.GetOrigin().isNull() ? field.GetFieldName() : field.GetOrigin();
}

TRowKey KeyOf(const TDLDataSet& dataSet)
{
    return ReadKey(dataSet, FieldToParam);
}

TRowKey OldKeyOf(const TDLDataSet& dataSet)
{
    return ReadKey(dataSet, OldFieldToParam);
}
