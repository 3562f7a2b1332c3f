#include "lumbra/schema/viewmodels/DDLViewModel.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Parser.h"
#include "platform/rtl/Localize.h"

namespace {

QString FormattedIfPossible(const QString& ddl)
{
    try {
        return FormatSQL(ddl);
    } catch (const Exception&) {
        // The model has reported already what does not parse.
        TLogging::LogFailure("TLumbraDDLViewModel.RefreshDDL", std::current_exception());
        return ddl;
    }
}

} // namespace

TLumbraDDLViewModel::TLumbraDDLViewModel()
{
    SetTitle(Localize("DDL"));
}

void TLumbraDDLViewModel::SetCurrentMetadata(TDLSQLiteMetadata* value)
{
    if (ChangeProperty(FCurrentMetadata, value, "CurrentMetadata"))
        RefreshDDL();
}

void TLumbraDDLViewModel::SetCurrentObject(QObject* value)
{
    if (ChangeProperty(FCurrentObject, value, "CurrentObject"))
        RefreshDDL();
}

void TLumbraDDLViewModel::SetShowFormatted(bool value)
{
    if (ChangeProperty(FShowFormatted, value, "ShowFormatted"))
        RefreshDDL();
}

void TLumbraDDLViewModel::MetadataAfterRefresh(QObject*)
{
    RefreshDDL();
}

void TLumbraDDLViewModel::RefreshDDL()
{
    if (!FCurrentMetadata)
        return SetDDL({});
    const auto* item = qobject_cast<TMetadataBaseItem*>(FCurrentObject);
    const QString ddl = item ? item->GetDDL() : FCurrentMetadata->GetDDL();
    SetDDL(FShowFormatted && !ddl.isEmpty() ? FormattedIfPossible(ddl) : ddl);
}
