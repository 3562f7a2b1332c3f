#pragma once

#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/ui/forms/MessageWindow.h"
#include "lumbra/ui/grid/DBGrid.h"

/// A grid whose first column picks from a list and whose others cannot be changed.
class TZentMappingsGrid : public TZentDBGrid {
    Q_OBJECT
public:
    using TZentDBGrid::TZentDBGrid;

    /// Comes before the dataset opens.
    QStringList PickList;

protected:
    void InitColumn(TGridColumn& column) override;
    /// Enter is for the dialog's default button; F2 opens a list.
    bool HandleKey(const QKeyEvent& key) override;
};

/// Lets the user choose a source field for each field of a destination; at first they pair by name, but for a row id
/// that is no column, and for hidden fields of the source. Where no name matches, they pair in their order: with the
/// column that numbers the records if there are as many fields as columns, else without it.
/// The source must outlive the dialog.
class TfrmFieldMapping : public TMessageWindow {
    Q_OBJECT
public:
    TfrmFieldMapping(const TDataSet& source, const TDataSet& dest, const QString& prompt);
    ~TfrmFieldMapping() override;

    /// Appends the pairs that have a source, in the destination's order.
    void CollectResult(QStringList& sourceFields, QStringList& destFields);

private:
    void CreateMappings(const TDataSet& dest);
    void CreateButtons();
    /// The focus stays on its row.
    void ForEachRow(const std::function<void(TField& source, const QString& destName)>& visit);
    void SetSources(const std::function<QString(const QString& destName)>& sourceOf);
    void AutoMap();
    /// A line that names the fields of the source that would be left out.
    QString NamesWithoutField();

    const TDataSet& FSourceDataSet;
    QString FRowIDField;
    QStringList FFieldsByOrder;
    TDLMemDataSet FFieldMappings;
    TDataSource FDataSource;
    TZentMappingsGrid* FGrid;
};
