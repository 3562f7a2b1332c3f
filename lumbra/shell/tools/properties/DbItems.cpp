#include "lumbra/shell/tools/properties/DbItems.h"

#include "lumbra/core/files/FileTools.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/items/Identifier.h"
#include "lumbra/shell/tools/ObjectRows.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

namespace {

struct TDbItemViewModel : TColumnsViewModel {
    TDbItemViewModel()
        : TColumnsViewModel(TClass::Of<DbProperties::TDbItem>(), {{"Database", "Database"},
                                                                  {"Status", "Status"},
                                                                  {"FileName", "File Name"},
                                                                  {"FileSize", "File Size"},
                                                                  {"Tables", "Tables"},
                                                                  {"Views", "Views"},
                                                                  {"Indexes", "Indexes"},
                                                                  {"Triggers", "Triggers"}})
    {}
};

struct TPragmaPropertyViewModel : TColumnsViewModel {
    TPragmaPropertyViewModel()
        : TColumnsViewModel(TClass::Of<TPragmaProperty>(),
                            {{"Name", "Name"}, {"Value", "Value"}, {"Modified", "Modified"}})
    {}
};

QString StatusText(const TDLSQLiteDatabase& database, const QString& schema)
{
    switch (database.GetStatus()) {
    case dsConnected:
        return Localize("Connected") + " (" +
               Localize(database.GetDatabaseReadOnly(schema) ? "read-only" : "read-write") + u')';
    case dsDisconnected: return Localize("Disconnected");
    case dsUnavailable: return Localize("Unavailable");
    case dsAccessError: break;
    }
    return Localize("Access Error");
}

} // namespace

void RegisterDbPropertiesColumns(TStartup& startup)
{
    RegisterObjectViewModel<DbProperties::TDbItem, TDbItemViewModel>(startup);
    RegisterObjectViewModel<TPragmaProperty, TPragmaPropertyViewModel>(startup);
}

TPropertyReader::~TPropertyReader()
{
    if (FFailure && FAskedBy == TAskedBy::User)
        HandleException(FFailure);
    else if (FFailure)
        TLogging::LogFailure("TPropertyReader", FFailure);
}

QString TPropertyReader::Read(const QString& schema, const std::function<QString()>& read)
{
    if (!FDatabase.GetConnected())
        return {};
    const bool isUnasked = FAskedBy == TAskedBy::Program;
    if (isUnasked && FDatabase.IsTransactionUntouched(schema)) {
        FHasPostponed = true;
        return {};
    }
    try {
        const TDLSQLiteDatabase::TNoWaiting noWaiting(FDatabase);
        return read();
    } catch (const ESQLiteException& failure) {
        const bool isLocked = IsLockedCode(failure.ErrorCode());
        FHasPostponed |= isLocked;
        if (!FFailure && !(isLocked && isUnasked))
            FFailure = std::current_exception();
        return {};
    }
}

std::unique_ptr<DbProperties::TDbItem> TPropertyReader::ReadDbItem(const TOpenSchema& schema)
{
    const QString master = IsTempSchema(schema.Name) ? "sqlite_temp_master" : QuoteName(schema.Name, "sqlite_master");
    const auto count = [&](const char* type) {
        return Read(schema.Name, [&] {
            return FDatabase.ReadValue(Format("select count(*) from %s where [type] = '%s'", master, type)).toString();
        });
    };
    auto item = std::make_unique<DbProperties::TDbItem>();
    item->Database = schema.Name;
    item->Status = StatusText(FDatabase, schema.Name);
    item->FileName = schema.FileName;
    item->FileSize = GetFileSize(schema.FileName);
    item->Tables = count("table");
    item->Views = count("view");
    item->Indexes = count("index");
    item->Triggers = count("trigger");
    return item;
}

std::unique_ptr<TPragmaProperty> TPropertyReader::ReadPragma(int index, const QString& schema)
{
    const TSQLitePragmaOption& pragma = *FDatabase.GetPragma(index);
    auto property = std::make_unique<TPragmaProperty>();
    property->SetName(pragma.GetName());
    // The timeout is what not waiting sets to 0, and it reads no file.
    const auto read = [&] { return pragma.GetValue(schema); };
    property->SetValue(pragma.GetName() == u"busy_timeout" ? read() : Read(schema, read));
    return property;
}
