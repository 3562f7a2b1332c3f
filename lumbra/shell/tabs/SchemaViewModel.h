#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/Metadata.h"

/// The Schema tab: a report on the current database, built anew after each refresh.
/// Another database is followed a moment later, once for any number of changes. Main thread only.
class TLumbraSchemaViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteMetadata* CurrentMetadata READ GetCurrentMetadata WRITE SetCurrentMetadata)
    PUBLISHED(QString, Schema)
public:
    Q_INVOKABLE TLumbraSchemaViewModel();

    TDLSQLiteMetadata* GetCurrentMetadata() const { return FCurrentMetadata; }
    void SetCurrentMetadata(TDLSQLiteMetadata* value);

    Q_INVOKABLE void MetadataAfterRefresh(QObject*) { Rebuild(); }

private:
    void Rebuild();

    QPointer<TDLSQLiteMetadata> FCurrentMetadata;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
