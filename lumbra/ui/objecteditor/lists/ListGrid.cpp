#include "lumbra/ui/objecteditor/lists/ListGrid.h"

#include "lumbra/ui/objecteditor/ObjectDataSet.h"
#include "platform/rtl/Guard.h"

#include <QKeyEvent>

TZentListGrid::TZentListGrid(QWidget* parent) : TZentDBGrid(parent)
{
    AdjustColumnByText = true;
    SetShowFilter(false);
    SetShowNullValues(false);
    SetHighlightSuspiciousValues(false);
    // The order of the rows is that of the list.
    SetSorting(false);
    ConnectGuarded(&GetView(), &TGridView::CellClicked, this, [this] { OnSelecting(this); });
}

TDLObjectDataSet& TZentListGrid::Objects() const
{
    return *CheckedCast<TDLObjectDataSet>(GetDataSet());
}

void TZentListGrid::InitColumn(TGridColumn& column)
{
    column.Properties.Kind = column.Field->GetDataType() == ftBoolean ? TEditorKind::CheckBox : TEditorKind::Text;
    column.Properties.ReadOnly = column.Field->GetReadOnly();
    column.Properties.OnChange = {this, &TZentListGrid::PostRow};
    const TProperty* descriptor = FViewModel ? FViewModel->PropertyByName(column.Field->GetFieldName()) : nullptr;
    if (const auto* pickList = dynamic_cast<const TPickListProperty*>(descriptor))
        InitPickList(column, *pickList);
}

void TZentListGrid::InitPickList(TGridColumn& column, const TPickListProperty& descriptor)
{
    // The field of an enumeration holds the name of its member, not a caption.
    const TPropertyInfo* property = Objects().GetItemClass().FindProperty(descriptor.Name);
    const bool enumeration = property && property->Kind() == TTypeKind::Enumeration;
    const bool fixed = enumeration || descriptor.EditorType != plDropDown;

    TColumnProperties& cells = column.Properties;
    cells.Kind = fixed ? TEditorKind::FixedList : TEditorKind::EditableList;
    cells.DropDownRows = PickListRows;
    cells.Items = enumeration ? MemberNames(*property) : descriptor.Items;
    const auto fillList = [this, fixed, field = column.Field, choices = cells.Items,
                           getItems = descriptor.OnGetItems](QStringList& items) {
        TStringList lines(choices);
        const std::unique_ptr<QObject> edited = Objects().IsEditing() ? Objects().CloneEditedObject() : nullptr;
        getItems(nullptr, edited ? edited.get() : Objects().GetCurrent(), lines);
        items = lines.Lines();
        // Picking the item that the cell has, although spelled otherwise, must change nothing.
        if (const int index = fixed && field ? IndexOfChoice(items, field->GetAsString()) : -1; index >= 0)
            items[index] = field->GetAsString();
    };
    cells.OnInitPopup = {this, fillList};
}

void TZentListGrid::PostRow(QObject*)
{
    TDLObjectDataSet& objects = Objects();
    try {
        if (objects.IsEditing())
            objects.Post();
    } catch (...) {
        Guard([&] { objects.Cancel(); });
        throw;
    }
}

bool TZentListGrid::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::KeyPress)
        Guard([this] { OnSelecting(this); });
    // The window's commands of these keys know nothing of items.
    if (event->type() == QEvent::ShortcutOverride && watched == &GetView() && !IsEditorFocused()) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (key.matches(QKeySequence::Copy) || key.matches(QKeySequence::Paste) || key.matches(QKeySequence::Delete)) {
            event->accept();
            return true;
        }
    }
    return TZentDBGrid::eventFilter(watched, event);
}
