#pragma once

#include "lumbra/schema/viewmodels/RowsViewModel.h"
#include "lumbra/sqlite/dataset/Table.h"

/// The data tab: the rows of the selected table or view, loaded anew when the database changes.
/// A refresh that fails goes to the program's exception handler. Main thread only.
class TLumbraDataViewModel : public TRowsViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLTable* DataSet READ GetDataSet)
    Q_PROPERTY(QObject* CurrentObject READ GetCurrentObject WRITE SetCurrentObject)
public:
    /// All three outlive the view model.
    TLumbraDataViewModel(const IDatabaseSettings& settings, IColumnsCache& columnsCache, const IMainWindow& window);

    TDLTable* GetDataSet() const { return static_cast<TDLTable*>(&Rows()); }
    QObject* GetCurrentObject() const { return FCurrentObject; }
    void SetCurrentObject(QObject* value);

protected:
    void LoadWithColumnLayout() override;
    void RefreshFailed() override;
    QString GetSourceSchema() const override;

private:
    IColumnsCache& FColumnsCache;
    QObject* FCurrentObject = nullptr;
    TEndWatch FCurrentObjectEnd;
};
