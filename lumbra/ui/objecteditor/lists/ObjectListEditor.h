#pragma once

#include "lumbra/ui/objecteditor/ObjectDataSet.h"
#include "lumbra/ui/objecteditor/editors/PropertyEditor.h"

class TZentListGrid;

/// A list of objects: a grid, and buttons that add, change and delete items. With the attribute Sortable they can
/// be moved, and with AllowCopyPaste copied.
class TVclObjectListPropertyEditor : public TVclPropertyEditor {
public:
    bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const override;
    int GetHeightUnits(const TProperty&) const override { return 11; }
    bool RequiresSeparators() const override { return true; }

protected:
    void Build(const TEditorRow& row) const override;
};

/// Makes the controls of a list's row and carries out their commands on the buffer's list; the view's helper owns it.
/// An item's dialog has the context of the view. While one is open the list, and this helper, may end.
class TListPropertyHelper : public TEditorHelper {
public:
    explicit TListPropertyHelper(const TEditorRow& row);

    bool HasPendingEdit() const override { return FDataSet.IsEditing(); }
    void EndEdit() override;

protected:
    void AddBindings() override;
    void RemoveBindings() override;

private:
    using TAction = void (TListPropertyHelper::*)();

    struct TCommand {
        QString Caption;
        TAction Run;
        bool (TListPropertyHelper::*CanRun)() const;
        bool Offered = true;
    };

    void CreateButtons(const TEditorRow& row);
    void Execute(const TCommand& command);
    void DataChange(QObject* sender, TField* field);
    void EnableButtons();
    void EnableButtonsLater(QObject* sender);
    void KeyDown(QObject* sender, QKeyCombination& key);
    /// Null for a key that is left to the grid.
    TAction CommandOf(QKeyCombination key) const;
    void ExecuteIfOffered(TAction run);

    bool IsOpen() const { return FDataSet.GetActive(); }
    bool HasRecords() const { return IsOpen() && !FDataSet.IsEmpty(); }
    bool CanMoveUp() const;
    bool CanMoveDown() const;
    bool CanPaste() const;

    void AddClick() { AddItemAt(Items().Count()); }
    void InsertClick() { AddItemAt(std::max(Items().IndexOf(FDataSet.GetCurrent()), 0)); }
    void DeleteClick();
    void ModifyClick();
    void MoveUpClick() { MoveSelection(-1); }
    void MoveDownClick() { MoveSelection(1); }
    void CopyClick();
    void PasteClick();

    TZentObjectListBase& Items() const { return *FDataSet.GetItems(); }
    QList<QObject*> SelectedItems() const;
    void AddItemAt(int index);
    void MoveSelection(int distance);

    TVclHelper& FView;
    const TPropertyInfo& FProperty;
    TDLObjectDataSet FDataSet;
    TDataSource FDataSource;
    TZentListGrid* FGrid;
    /// Those that the row offers, each with its button.
    QList<std::pair<TCommand, TZentButton*>> FCommands;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
