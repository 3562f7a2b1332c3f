#pragma once

#include "lumbra/schema/model/MetadataList.h"
#include "platform/rtl/Guard.h"

/// Selects at its end the database and the object that were current at its begin, by their names: whatever is done in
/// between may free the objects and read them anew.
class TKeptSelection {
public:
    Q_DISABLE_COPY_MOVE(TKeptSelection)
    explicit TKeptSelection(TMetadataList& databases) : FDatabases(databases), FCurrent(databases.GetCurrentMetadata())
    {
        databases.GetCurrentItemName(FAliasName, FItemName);
    }

    ~TKeptSelection()
    {
        Guard([this] {
            if (FCurrent)
                FDatabases.SetCurrentMetadata(FCurrent);
            FDatabases.SelectItem(FAliasName, FItemName);
        });
    }

private:
    TMetadataList& FDatabases;
    QPointer<TDLSQLiteMetadata> FCurrent;
    QString FAliasName;
    QString FItemName;
};
