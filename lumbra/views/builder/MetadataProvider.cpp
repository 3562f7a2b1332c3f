#include "lumbra/views/builder/MetadataProvider.h"

#include "lumbra/shell/tabs/QueryBuilderViewModel.h"

#include <algorithm>

namespace {

QStringList SortedByBareName(const QStringList& displayNames)
{
    std::vector<std::pair<QString, QString>> keyed;
    for (const QString& name : displayNames)
        keyed.emplace_back(SplitObjectName(name).Name.toCaseFolded(), name);
    std::ranges::sort(keyed);
    QStringList sorted;
    for (const auto& [key, name] : keyed)
        sorted.append(name);
    return sorted;
}

} // namespace

QStringList TZentSQLiteMetadataProvider::GetTableNames() const
{
    if (!FMetadata)
        return {};
    return SortedByBareName(NamesOfItems(*FMetadata->GetUserTables()) + NamesOfItems(*FMetadata->GetVirtualTables()));
}

QStringList TZentSQLiteMetadataProvider::GetViewNames() const
{
    return FMetadata ? SortedByBareName(NamesOfItems(*FMetadata->GetViews())) : QStringList();
}

TMetadataBaseItem* TZentSQLiteMetadataProvider::Find(const QString& schema, const QString& name) const
{
    return FMetadata ? FMetadata->FindObject(QuoteName(schema, name)) : nullptr;
}

TQualifiedName TZentSQLiteMetadataProvider::SourceName(const QString& displayName) const
{
    TQualifiedName name = SplitObjectName(displayName);
    if (name.Schema == MainSchemaName && !Find(TempSchemaName, name.Name))
        name.Schema.clear();
    return name;
}

QStringList TZentSQLiteMetadataProvider::ColumnsOf(const TQualifiedName& name) const
{
    const TMetadataBaseItem* temporary = name.Schema.isEmpty() ? Find(TempSchemaName, name.Name) : nullptr;
    return ColumnNamesOf(temporary ? temporary : Find(name.Schema, name.Name));
}
