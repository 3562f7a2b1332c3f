#include "lumbra/sqlite/TableShape.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QMap>

namespace {

/// What table_xinfo says in "hidden"; higher numbers are generated columns.
enum THiddenKind { Visible, HiddenByModule };

void ReadColumns(TDLSQLiteDatabase& database, const QString& schema, const QString& name, TTableShape& shape)
{
    TRecordSet rows = database.GetRecordSet(SchemaPragmaSQL(schema, "table_xinfo", name));
    // A library too old for that pragma has no generated columns either.
    const bool tellsHidden = rows.GetRecordCount() > 0;
    if (!tellsHidden)
        rows = database.GetRecordSet(SchemaPragmaSQL(schema, "table_info", name));

    QMap<int, TTableShape::TKeyColumn> keyByPosition;
    for (qsizetype row = 0; row < rows.GetRecordCount(); ++row) {
        const auto value = [&](const char* column) { return rows.GetValueByName(row, column); };
        const int hidden = tellsHidden ? value("hidden").toInt() : Visible;
        if (hidden == HiddenByModule)
            continue;
        shape.Columns.append(
            {value("name"), value("type"), value("dflt_value"), value("notnull") != u"0", hidden != Visible});
        if (const int position = value("pk").toInt(); position > 0)
            keyByPosition.insert(position, {value("name")});
    }
    shape.PrimaryKey = keyByPosition.values();
}

void ReadPrimaryIndex(TDLSQLiteDatabase& database, const QString& schema, const QString& name, TTableShape& shape)
{
    // Its name proves nothing: the first automatic index may belong to a UNIQUE constraint.
    const TRecordSet indexes = database.GetRecordSet(SchemaPragmaSQL(schema, "index_list", name));
    const qsizetype primary = indexes.GetColumn("origin").indexOf(u"pk");
    if (primary < 0)
        return;
    shape.PrimaryIndexName = indexes.GetValueByName(primary, "name");

    const TRecordSet entries = database.GetRecordSet(SchemaPragmaSQL(schema, "index_xinfo", shape.PrimaryIndexName));
    // Every index of a table with row ids ends in the row id, which is column -1.
    shape.WithoutRowID = !entries.GetColumn("cid").contains(u"-1");
    shape.PrimaryKey.clear();
    for (qsizetype row = 0; row < entries.GetRecordCount(); ++row) {
        const auto value = [&](const char* column) { return entries.GetValueByName(row, column); };
        if (value("key") == u"1")
            shape.PrimaryKey.append({value("name"), value("coll"), value("desc") == u"1"});
    }
}

bool HasName(const QStringList& names, const QString& name)
{
    return std::ranges::any_of(names, [&](const QString& each) { return SameText(each, name); });
}

void ReadReferences(TDLSQLiteDatabase& database, const QString& schema, const QString& name, TTableShape& shape)
{
    const TRecordSet keys = database.GetRecordSet(SchemaPragmaSQL(schema, "foreign_key_list", name));
    const QStringList ids = keys.GetColumn("id");
    for (qsizetype row = 0; row < keys.GetRecordCount(); ++row) {
        if (ids.count(ids[row]) == 1)
            shape.References.append(keys.GetValueByName(row, "from"));
    }
}

} // namespace

const TTableShape::TColumn* TTableShape::FindColumn(const QString& name) const
{
    for (const TColumn& column : Columns) {
        if (SameText(column.Name, name))
            return &column;
    }
    return nullptr;
}

QStringList TTableShape::PrimaryKeyNames() const
{
    QStringList names;
    for (const TKeyColumn& column : PrimaryKey)
        names.append(column.Name);
    return names;
}

QStringList TTableShape::PrimaryKeyCollations() const
{
    QStringList collations;
    for (const TKeyColumn& column : PrimaryKey) {
        if (!column.Collation.isEmpty())
            collations.append(column.Collation);
    }
    return collations;
}

bool TTableShape::HasGeneratedColumns() const
{
    return std::any_of(Columns.begin(), Columns.end(), [](const TColumn& column) { return column.Generated; });
}

bool TTableShape::IsRowIDName(const QString& name) const
{
    return HasName(RowIDNames, name);
}

bool TTableShape::IsReference(const QString& name) const
{
    return HasName(References, name);
}

bool TTableShape::HoldsRowID(const QString& name) const
{
    return IsRowIDName(name) || (HasIntegerKey() && SameText(PrimaryKey.front().Name, name));
}

TTableShape ReadTableShape(TDLSQLiteDatabase& database, const QString& schema, const QString& name)
{
    TTableShape shape;
    ReadColumns(database, schema, name, shape);
    if (!shape.PrimaryKey.isEmpty())
        ReadPrimaryIndex(database, schema, name, shape);
    ReadReferences(database, schema, name, shape);
    if (shape.WithoutRowID || !database.IsOrdinaryTable(QuoteName(schema, name)))
        return shape;
    for (const char* rowID : {"rowid", "_rowid_", "oid"}) {
        if (!shape.FindColumn(rowID))
            shape.RowIDNames.append(rowID);
    }
    return shape;
}

QList<TTableShape::TColumn> ReadTableColumns(TDLSQLiteDatabase& database, const QString& schema, const QString& name)
{
    TTableShape shape;
    ReadColumns(database, schema, name, shape);
    return shape.Columns;
}

QString SchemaPragmaSQL(const QString& schema, const char* pragma, const QString& argument)
{
    return Format("pragma %s.%s(%s)", QuoteName(schema), pragma, QuoteName(argument));
}
