#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/Metadata.h"

/// The DDL tab: the CREATE texts of the selected object or, without one, of the whole database.
/// A text that cannot be formatted is shown as it is stored. Main thread only.
class TLumbraDDLViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteMetadata* CurrentMetadata READ GetCurrentMetadata WRITE SetCurrentMetadata)
    Q_PROPERTY(QObject* CurrentObject READ GetCurrentObject WRITE SetCurrentObject)
    Q_PROPERTY(QString DDL READ GetDDL WRITE SetDDL)
    Q_PROPERTY(bool ShowFormatted READ GetShowFormatted WRITE SetShowFormatted)

public:
    Q_INVOKABLE TLumbraDDLViewModel();

    TDLSQLiteMetadata* GetCurrentMetadata() const { return FCurrentMetadata; }
    void SetCurrentMetadata(TDLSQLiteMetadata* value);
    QObject* GetCurrentObject() const { return FCurrentObject; }
    void SetCurrentObject(QObject* value);
    const QString& GetDDL() const { return FDDL; }
    void SetDDL(const QString& value) { ChangeProperty(FDDL, value, "DDL"); }
    bool GetShowFormatted() const { return FShowFormatted; }
    void SetShowFormatted(bool value);

    Q_INVOKABLE void MetadataAfterRefresh(QObject* Sender);

private:
    void RefreshDDL();

    QPointer<TDLSQLiteMetadata> FCurrentMetadata;
    QPointer<QObject> FCurrentObject;
    QString FDDL;
    bool FShowFormatted = false;
};
