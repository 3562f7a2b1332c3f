#include "lumbra/shell/tools/extensions/ExtensionInfo.h"

#include "lumbra/shell/tools/extensions/DetailDriver.h"
#include "lumbra/sqlite/DatabaseExt.h"
#include "platform/rtl/Rtti.h"

QString EncodingName(int textRep)
{
    static const QStringList names{"", "UTF-8", "UTF16-LE", "UTF16-BE", "UTF-16", "ANY"};
    return names.value(textRep);
}

namespace SQLite3Extensions {

namespace {

TSQLite3DriverHackExtensionDetail& DriverOf(const TDLSQLiteDatabaseExt* database)
{
    auto* own = qobject_cast<TSQLite3DriverHackExtensionDetail*>(database ? database->GetSQLite3Driver() : nullptr);
    return own ? *own : *CheckedCast<TSQLite3DriverHackExtensionDetail>(SQLite3Drivers().SQLite3Driver());
}

TSQLiteExtensionInfo& FindOrAdd(TExtensionList& list, const TSQLiteExtension& extension)
{
    TSQLiteExtensionInfo* info = list.Find(extension.GetFileName(), extension.GetEntryPoint());
    if (!info)
        info = list.Add(std::make_unique<TSQLiteExtensionInfo>(extension.GetFileName(), extension.GetEntryPoint()));
    info->SetAuto(extension.GetAuto());
    return *info;
}

} // namespace

TSQLiteExtensionInfo* TExtensionList::Find(const QString& fileName, const QString& entryPoint) const
{
    return FindFirst([&](const TSQLiteExtensionInfo* info) { return info->Is(fileName, entryPoint); });
}

bool TExtensionList::Update(TDLSQLiteDatabaseExt* database)
{
    TSQLite3DriverHackExtensionDetail& driver = DriverOf(database);
    TExtensionList wanted;
    for (const TSQLiteExtension* extension : driver.GetAutoExtensions())
        FindOrAdd(wanted, *extension);
    if (database) {
        for (const TSQLiteExtension* extension : *database->GetExtensions())
            FindOrAdd(wanted, *extension).Loaded = true;
    }

    bool changed = false;
    for (int index = Count() - 1; index >= 0; --index) {
        if (!wanted.Find(GetItems(index)->GetFileName(), GetItems(index)->GetEntryPoint())) {
            Delete(index);
            changed = true;
        }
    }
    std::exception_ptr failure;
    for (const TSQLiteExtensionInfo* entry : wanted) {
        const TSQLiteExtensionInfo* known = Find(entry->GetFileName(), entry->GetEntryPoint());
        changed |= !known || known->GetAuto() != entry->GetAuto() || known->Loaded != entry->Loaded;
        TSQLiteExtensionInfo& info = FindOrAdd(*this, *entry);
        info.Loaded = entry->Loaded;
        try {
            if (!known)
                driver.UpdateExtensionInfo(info);
        } catch (const Exception&) {
            failure = failure ? failure : std::current_exception();
        }
    }
    if (failure)
        std::rethrow_exception(failure);
    return changed;
}

} // namespace SQLite3Extensions
