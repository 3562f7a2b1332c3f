#pragma once

#include "lumbra/core/Identifiers.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/ui/grid/DBGrid.h"

#include <optional>

/// One foreign key of the table that a grid shows. All names are bare.
struct TForeignKeyData {
    QStringList ChildColumns;
    TQualifiedName ParentTable;
    QStringList ParentColumns;
};

/// The grid of the Data and SQL tabs. The "…" button of a cell opens the viewer for its value, or offers the keys of
/// the parent table; Esc stops a long sort, filter or count. Main thread only.
class TSQLiteDBGrid : public TZentDBGrid {
    Q_OBJECT
    Q_PROPERTY(bool ShowEditButtons READ GetShowEditButtons WRITE SetShowEditButtons)
    Q_PROPERTY(TMetadataList* MetadataList MEMBER MetadataList)
public:
    explicit TSQLiteDBGrid(QWidget* parent = nullptr) : TZentDBGrid(parent) {}

    /// Where foreign keys are looked up.
    QPointer<TMetadataList> MetadataList;

    bool GetShowEditButtons() const { return FShowEditButtons; }
    void SetShowEditButtons(bool value);

    void RunLongWork(const std::function<void()>& work) override;

protected:
    void InitColumnProperties(const TGridColumn& column, TColumnProperties& properties) override;
    void DataSetChanged() override;
    bool UseTextEditor(const TGridColumn& column) override { return FindForeignKey(*column.Field).has_value(); }

private:
    QList<TForeignKeyData> ReadForeignKeys() const;
    /// Only a key over this one column counts.
    std::optional<TForeignKeyData> FindForeignKey(const TField& field);
    void EditButtonClick(QObject* sender);

    bool FShowEditButtons = false;
    /// Read at the first need after each change of the dataset.
    std::optional<QList<TForeignKeyData>> FForeignKeys;
};
