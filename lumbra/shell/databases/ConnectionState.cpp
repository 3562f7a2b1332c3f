#include "lumbra/shell/databases/ConnectionState.h"

#include "lumbra/schema/items/Identifier.h"
#include "lumbra/sqlite/DatabaseExt.h"
#include "platform/rtl/Text.h"

namespace {

bool IsAttached(const QString& schema)
{
    return !SameText(schema, MainSchemaName) && !SameText(schema, TempSchemaName);
}

} // namespace

bool TExtensionFile::operator==(const TExtensionFile& other) const
{
    return TSQLiteExtension(FileName, EntryPoint).Is(other.FileName, other.EntryPoint);
}

QStringList AttachedSchemaNames(const TDLSQLiteDatabase& database)
{
    QStringList names = database.GetDatabaseNames();
    names.removeIf(std::not_fn(IsAttached));
    return names;
}

TConnectionExtras ExtrasOf(TDLSQLiteDatabaseExt& database)
{
    TConnectionExtras extras;
    for (const TSQLiteExtension* extension : *database.GetExtensions()) {
        if (!extension->GetAuto())
            extras.Extensions.append({extension->GetFileName(), extension->GetEntryPoint()});
    }
    for (const TOpenSchema& schema : database.GetDatabases()) {
        if (IsAttached(schema.Name))
            extras.Attached.append({schema.FileName.isEmpty() ? MemoryDatabaseName : schema.FileName, schema.Name,
                                    database.GetEncryptionKeys(schema.Name)});
    }
    return extras;
}
