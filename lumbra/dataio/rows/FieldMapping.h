#pragma once

#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/ui/forms/DialogForm.h"
#include "lumbra/ui/grid/DBGrid.h"

#include <QElapsedTimer>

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
/// that is no column, and for hidden fields of the source. Where no name matches, as many fields as the destination has
/// pair by their order. The source must outlive the dialog.
class TfrmFieldMapping : public TDialogForm {
    Q_OBJECT
public:
    TfrmFieldMapping(const TDataSet& source, const TDataSet& dest, const QString& prompt);
    ~TfrmFieldMapping() override;

    /// Appends the pairs that have a source, in the destination's order.
    void CollectResult(QStringList& sourceFields, QStringList& destFields);

protected:
    void DoShow() override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void CreateMappings(const TDataSet& dest);
    void CreateButtons();
    /// The focus stays on its row.
    void ForEachRow(const std::function<void(TField& source, const QString& destName)>& visit);
    void SetSources(const std::function<QString(const QString& destName)>& sourceOf);
    void AutoMap();

    const TDataSet& FSourceDataSet;
    QString FRowIDField;
    QStringList FFieldsByOrder;
    TDLMemDataSet FFieldMappings;
    TDataSource FDataSource;
    TZentMappingsGrid* FGrid;
    /// Or since a text was typed in it.
    QElapsedTimer FSinceShown;
};
