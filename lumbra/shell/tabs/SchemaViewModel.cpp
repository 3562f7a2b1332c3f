#include "lumbra/shell/tabs/SchemaViewModel.h"

#include "lumbra/shell/tools/SchemaReport.h"
#include "platform/rtl/Localize.h"

TLumbraSchemaViewModel::TLumbraSchemaViewModel()
{
    SetTitle(Localize("Schema"));
}

void TLumbraSchemaViewModel::SetCurrentMetadata(TDLSQLiteMetadata* value)
{
    if (ChangeProperty(FCurrentMetadata, value, "CurrentMetadata"))
        FAsync->DoLater({this, &TLumbraSchemaViewModel::Rebuild}, toIfNotQueued);
}

void TLumbraSchemaViewModel::Rebuild()
{
    SetSchema(FCurrentMetadata ? BuildSchemaReport(*FCurrentMetadata) : QString());
}
