#pragma once

#include "lumbra/ui/grid/DBGridDX.h"

class TImportedRows;

/// The sender, the source and destination datasets, the names of source and destination fields, and a prompt.
/// The handler leaves the two lists parallel: each source field is copied into the destination field beside it.
using TMapFieldsEvent = TMethodOf<QObject*, TDataSet*, TDataSet*, QStringList&, QStringList&, const QString&>;

/// How pasted columns find their fields.
enum class TFieldMapping { ByName, Ask };

/// The data grid that also copies its selection to the clipboard and pastes rows from it.
/// A private format is any name; it only marks rows as coming from a grid of the same kind.
class TZentDBGrid : public TZentDBGridDX {
    Q_OBJECT
    Q_PROPERTY(TMapFieldsEvent OnMapFields MEMBER OnMapFields)
    Q_PROPERTY(TNotifyEvent OnResize MEMBER OnResize)
public:
    explicit TZentDBGrid(QWidget* parent = nullptr) : TZentDBGridDX(parent) {}

    TMapFieldsEvent OnMapFields;
    TNotifyEvent OnResize;

    /// A read that fails or is interrupted leaves the clipboard as it was.
    void CopySelection(const QString& privateFormat = {});
    /// Inserts all rows of the clipboard, or none. Nothing happens when it lacks the private format. A single value
    /// from another program is no row, and goes into the current cell; so does one from a grid, where the user selects
    /// cells and would be asked. Without a handler of OnMapFields, fields pair by name.
    void PasteData(const QString& privateFormat = {}, TFieldMapping mapping = TFieldMapping::ByName);
    void DeleteSelectedRows() { DeleteSelected(TConfirm::No); }
    void PromptDeleteSelectedRows() { DeleteSelected(TConfirm::Yes); }

protected:
    bool HandleKey(const QKeyEvent& key) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void PasteCell(TImportedRows& rows);
};
