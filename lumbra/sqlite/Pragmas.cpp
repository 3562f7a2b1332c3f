#include "lumbra/sqlite/Pragmas.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Text.h"

namespace {

struct TPragmaRow {
    const char* Name;
    TPragmaFlags Flags;
    TPragmaCategory Category;
    TPragmaType Type;
    /// Separated by blanks.
    const char* Values = "";
};

constexpr TPragmaFlags ReadWrite = pfRead | pfWrite;

constexpr TPragmaRow PragmaTable[] = {
    {"application_id", ReadWrite, pcDatabase, ptInteger},
    {"auto_vacuum", ReadWrite, pcDatabase, ptEnum, "none full incremental"},
    {"automatic_index", ReadWrite, pcLibrary, ptBoolean},
    {"busy_timeout", ReadWrite, pcLibrary, ptInteger},
    {"cache_size", ReadWrite, pcDatabase, ptInteger},
    {"cache_spill", ReadWrite, pcLibrary, ptInteger},
    {"case_sensitive_like", ReadWrite, pcLibrary, ptBoolean},
    {"cell_size_check", ReadWrite, pcLibrary, ptBoolean},
    {"checkpoint_fullfsync", ReadWrite, pcLibrary, ptBoolean},
    {"collation_list", pfRead, pcDatabase, ptList},
    {"compile_options", pfRead, pcLibrary, ptList},
    {"data_version", pfRead, pcLibrary, ptInteger},
    {"defer_foreign_keys", ReadWrite, pcLibrary, ptBoolean},
    {"encoding", ReadWrite, pcDatabase, ptEnum, "UTF-8 UTF-16 UTF-16le UTF-16be"},
    {"foreign_keys", ReadWrite, pcDatabase, ptBoolean},
    {"freelist_count", pfRead, pcDatabase, ptInteger},
    {"fullfsync", ReadWrite, pcLibrary, ptBoolean},
    {"ignore_check_constraints", ReadWrite, pcLibrary, ptBoolean},
    {"journal_mode", ReadWrite, pcDatabase, ptEnum, "delete truncate persist memory wal off"},
    {"journal_size_limit", ReadWrite, pcDatabase, ptInteger},
    {"legacy_file_format", ReadWrite, pcLibrary, ptBoolean},
    {"locking_mode", ReadWrite, pcLibrary, ptEnum, "normal exclusive"},
    {"max_page_count", ReadWrite, pcDatabase, ptInteger},
    {"mmap_size", ReadWrite, pcDatabase, ptInteger},
    {"page_count", pfRead, pcDatabase, ptInteger},
    {"page_size", ReadWrite, pcDatabase, ptInteger, "512 1024 2048 4096 8192 16384 32768 65536"},
    {"query_only", ReadWrite, pcLibrary, ptBoolean},
    {"read_uncommitted", ReadWrite, pcLibrary, ptBoolean},
    {"recursive_triggers", ReadWrite, pcLibrary, ptBoolean},
    {"reverse_unordered_selects", ReadWrite, pcLibrary, ptBoolean},
    {"schema_version", ReadWrite, pcDatabase, ptInteger},
    {"secure_delete", ReadWrite, pcLibrary, ptEnum, "off on fast"},
    {"soft_heap_limit", ReadWrite, pcLibrary, ptInteger},
    {"synchronous", ReadWrite, pcLibrary, ptEnum, "off normal full"},
    {"temp_store", ReadWrite, pcLibrary, ptEnum, "default file memory"},
    {"threads", ReadWrite, pcLibrary, ptInteger},
    {"user_version", ReadWrite, pcDatabase, ptInteger},
    {"wal_autocheckpoint", ReadWrite, pcLibrary, ptInteger},
    {"writable_schema", ReadWrite, pcDatabase, ptBoolean},
};

} // namespace

QStringList PragmaNames()
{
    QStringList names;
    for (const TPragmaRow& row : PragmaTable)
        names.append(row.Name);
    return names;
}

TSQLitePragmaOption::TSQLitePragmaOption(TDLSQLiteDatabase& database, QString name, TPragmaFlags flags,
                                         TPragmaCategory category, TPragmaType type, QStringList values)
    : FDatabase(database), FName(std::move(name)), FFlags(flags), FPragmaCategory(category), FPragmaType(type),
      FValues(type == ptBoolean ? QStringList{"off", "on"} : std::move(values))
{}

QString TSQLitePragmaOption::PragmaSQL(const QString& schema) const
{
    return "pragma " + (schema.isEmpty() ? FName : QuoteName(schema) + '.' + FName);
}

QString TSQLitePragmaOption::GetListValue(const QString& schema) const
{
    return JoinQuotedNames(FName == u"collation_list" ? FDatabase.GetCollations(schema)
                                                      : FDatabase.GetValues(PragmaSQL(schema)));
}

QString TSQLitePragmaOption::GetValue(const QString& schema) const
{
    if (FPragmaType == ptList)
        return GetListValue(schema);
    // SQLite cannot read this one back, but shows what it does.
    const QString answer =
        FDatabase.GetStringValue(FName == u"case_sensitive_like" ? "select 'a' not like 'A';" : PragmaSQL(schema));
    if (FValues.contains(answer, Qt::CaseInsensitive))
        return answer;
    return FValues.value(TryStrToInt64(answer).value_or(-1), answer);
}

void TSQLitePragmaOption::SetValue(const QString& schema, const QString& value) const
{
    FDatabase.Execute(PragmaSQL(schema) + " = " + QuotedStr(value, u'"'));
}

TSQLitePragmaOptions::TSQLitePragmaOptions(TDLSQLiteDatabase& database)
{
    for (const TPragmaRow& row : PragmaTable) {
        FItems.emplace_back(database, row.Name, row.Flags, row.Category, row.Type,
                            QString(row.Values).split(u' ', Qt::SkipEmptyParts));
    }
}

const TSQLitePragmaOption* TSQLitePragmaOptions::GetItems(int index) const
{
    CheckIndex(index, Count());
    return &FItems[size_t(index)];
}

const TSQLitePragmaOption* TSQLitePragmaOptions::GetByName(const QString& name) const
{
    for (const TSQLitePragmaOption& option : FItems) {
        if (SameText(option.GetName(), name))
            return &option;
    }
    return nullptr;
}
