#include "lumbra/ui/objecteditor/lists/ObjectListEditor.h"

#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/ui/objecteditor/lists/ItemClipboard.h"
#include "lumbra/ui/objecteditor/lists/ListGrid.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScopeGuard>

namespace {

void DeleteItems(TZentObjectListBase& list, const QList<QPointer<QObject>>& items)
{
    QSet<const QObject*> doomed(items.begin(), items.end());
    list.Update([&] {
        for (int index = list.Count() - 1; index >= 0; --index) {
            if (index < list.Count() && doomed.remove(list.GetItem(index)))
                list.Delete(index);
        }
    });
}

} // namespace

bool TVclObjectListPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return property.ObjectClass() && property.ObjectClass().InheritsFrom(TClass::Of<TZentObjectListBase>());
}

void TVclObjectListPropertyEditor::Build(const TEditorRow& row) const
{
    new TListPropertyHelper(row);
}

TListPropertyHelper::TListPropertyHelper(const TEditorRow& row)
    : TEditorHelper(&row.View), FView(row.View), FProperty(row.Property), FGrid(new TZentListGrid(&row.Panel))
{
    FDataSource.SetDataSet(&FDataSet);
    FDataSource.OnDataChange = {this, &TListPropertyHelper::DataChange};
    FDataSource.OnStateChange = {this, [this](QObject*) { FView.EnableButtons(); }};
    FGrid->SetDataSource(&FDataSource);
    FGrid->OnSelecting = {this, &TListPropertyHelper::EnableButtonsLater};
    row.FillWithEdit(*FGrid);
    FGrid->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);

    // A list is changed in place, so it needs no setter.
    if (row.Descriptor.IsTrue("ReadOnly"))
        FGrid->SetReadOnly(true);
    else
        CreateButtons(row);
}

void TListPropertyHelper::CreateButtons(const TEditorRow& row)
{
    using Self = TListPropertyHelper;
    const bool sortable = row.Descriptor.IsTrue("Sortable");
    const bool copyable = row.Descriptor.IsTrue("AllowCopyPaste");
    const TCommand commands[] = {
        {Localize("Add"), &Self::AddClick, &Self::IsOpen},
        {Localize("Insert"), &Self::InsertClick, &Self::IsOpen},
        {Localize("Delete"), &Self::DeleteClick, &Self::HasRecords},
        {Localize("Modify"), &Self::ModifyClick, &Self::HasRecords},
        {Localize("Move Up"), &Self::MoveUpClick, &Self::CanMoveUp, sortable},
        {Localize("Move Down"), &Self::MoveDownClick, &Self::CanMoveDown, sortable},
        {Localize("Copy"), &Self::CopyClick, &Self::HasRecords, copyable},
        {Localize("Paste"), &Self::PasteClick, &Self::CanPaste, copyable},
    };

    auto* column = new QVBoxLayout;
    row.Layout().addLayout(column);
    for (const TCommand& command : commands) {
        if (!command.Offered)
            continue;
        auto* button = new TZentButton(command.Caption, mrNone, &row.Panel);
        button->OnClick = {this, [this, command](QObject*) { Execute(command); }};
        column->addWidget(button);
        FCommands.emplaceBack(command, button);
    }
    column->addStretch();
    FView.Realign([column](const IUxGuide& guide) { column->setSpacing(guide.GetSpacingBetweenButtonsVert()); });

    FGrid->OnKeyDown = {this, &Self::KeyDown};
    // Later, because the grid goes on working after the click, and the view may end under the dialog.
    const TAsyncCall modify{this, [this] { ExecuteIfOffered(&Self::ModifyClick); }};
    FGrid->OnDblClick = {this, [this, modify](QObject*) { FAsync->DoLater(modify, toIfNotQueued); }};
    if (copyable)
        ConnectGuarded(QGuiApplication::clipboard(), &QClipboard::dataChanged, this,
                       [this] { EnableButtonsLater(this); });
}

void TListPropertyHelper::AddBindings()
{
    FDataSet.SetItems(CheckedCast<TZentObjectListBase>(FProperty.GetObject(GetSource())));
    FGrid->SetViewModel(TObjectEditor::CreateViewModel(FDataSet.GetItemClass(), FView.GetContext()));
    FDataSet.ApplyColumnAttributes(FView.GetContext());
    FDataSet.Open();
    EnableButtonsLater(this);
}

void TListPropertyHelper::RemoveBindings()
{
    FDataSet.Cancel();
    FDataSet.Close();
    FDataSet.SetItems(nullptr);
}

void TListPropertyHelper::EndEdit()
{
    if (FDataSet.IsEditing())
        FDataSet.CheckBrowseMode();
}

void TListPropertyHelper::Execute(const TCommand& command)
{
    EndEdit();
    if ((this->*command.CanRun)())
        (this->*command.Run)();
}

void TListPropertyHelper::ExecuteIfOffered(TAction run)
{
    const auto found = std::ranges::find(FCommands, run, [](const auto& entry) { return entry.first.Run; });
    if (found != FCommands.end())
        Execute(TCommand(found->first));
}

void TListPropertyHelper::DataChange(QObject*, TField* field)
{
    // A Boolean property has no third state: the one after unchecked is checked.
    if (field && field->GetDataType() == ftBoolean && field->IsNull() && FDataSet.IsEditing())
        field->SetAsBoolean(true);
    EnableButtonsLater(this);
}

/// The grid's selection follows the dataset only after that has told everybody.
void TListPropertyHelper::EnableButtonsLater(QObject*)
{
    FAsync->DoLater({this, &TListPropertyHelper::EnableButtons}, toIfNotQueued);
}

void TListPropertyHelper::EnableButtons()
{
    for (const auto& [command, button] : std::as_const(FCommands))
        button->setEnabled((this->*command.CanRun)());
}

TListPropertyHelper::TAction TListPropertyHelper::CommandOf(QKeyCombination key) const
{
    using Self = TListPropertyHelper;
    const QKeyEvent pressed(QEvent::KeyPress, key.key(), key.keyboardModifiers());
    if (pressed.matches(QKeySequence::Copy))
        return &Self::CopyClick;
    if (pressed.matches(QKeySequence::Paste))
        return &Self::PasteClick;
    if (key.key() == Qt::Key_Delete)
        return &Self::DeleteClick;
    if (key.keyboardModifiers() & ~Qt::KeypadModifier)
        return nullptr;

    switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: return &Self::ModifyClick;
    case Qt::Key_Insert: return &Self::InsertClick;
    case Qt::Key_Down: return FDataSet.GetRecordIndex() >= FDataSet.GetRecordCount() - 1 ? &Self::AddClick : nullptr;
    default: return nullptr;
    }
}

void TListPropertyHelper::KeyDown(QObject*, QKeyCombination& key)
{
    if (const auto run = CommandOf(key)) {
        key = Qt::Key_unknown;
        ExecuteIfOffered(run);
    }
}

bool TListPropertyHelper::CanMoveUp() const
{
    return HasRecords() && FGrid->GetSelectedRows().value(0) > 0;
}

bool TListPropertyHelper::CanMoveDown() const
{
    const QList<int> rows = HasRecords() ? FGrid->GetSelectedRows() : QList<int>();
    return !rows.isEmpty() && rows.last() < Items().Count() - 1;
}

bool TListPropertyHelper::CanPaste() const
{
    return IsOpen() && ClipboardHasFormat(ItemClipboardFormat(FDataSet));
}

QList<QObject*> TListPropertyHelper::SelectedItems() const
{
    QList<QObject*> items;
    for (const int row : FGrid->GetSelectedRows())
        items.append(Items().GetItem(row));
    return items;
}

/// The item joins the list before its dialog opens, because pick lists find their choices through its owner.
void TListPropertyHelper::AddItemAt(int index)
{
    Assert(Items().GetOwnsObjects(), "The list does not own its items");
    const QPointer self(this);
    const QPointer list(&Items());
    const QPointer<QObject> formerItem = FDataSet.GetCurrent();
    const QPointer<QObject> item = CreateClass(list->GetItemClass()).release();
    auto withdraw = qScopeGuard([&] {
        Guard([&] {
            if (list && item)
                DeleteItems(*list, {item});
            if (self && IsOpen())
                FDataSet.GotoObject(formerItem);
        });
    });

    list->Insert(index, item);
    FGrid->ClearSelection();
    FDataSet.GotoObject(item);
    if (ObjectEditorClass().EditObject(item, TEditorContextRef(FView.GetContext())))
        withdraw.dismiss();
}

void TListPropertyHelper::ModifyClick()
{
    ObjectEditorClass().EditObject(FDataSet.GetCurrent(), TEditorContextRef(FView.GetContext()));
}

void TListPropertyHelper::DeleteClick()
{
    const QPointer list(&Items());
    const QPointer grid(FGrid);
    const QList<QObject*> selected = SelectedItems();
    const QList<QPointer<QObject>> items(selected.begin(), selected.end());
    if (!ConfirmDeletion(items.size() > 1) || !list || !grid)
        return;
    grid->ClearSelection();
    DeleteItems(*list, items);
}

void TListPropertyHelper::MoveSelection(int distance)
{
    QList<int> rows = FGrid->GetSelectedRows();
    Items().Update([&] {
        // The row that leads the way goes first.
        for (qsizetype step = 0; step < rows.size(); ++step) {
            int& row = rows[distance < 0 ? step : rows.size() - 1 - step];
            Items().Exchange(row, row + distance);
            row += distance;
        }
    });
    FGrid->SelectRows(rows);
}

void TListPropertyHelper::CopyClick()
{
    FGrid->CopySelection();
    CopyItems(FDataSet, SelectedItems(), QGuiApplication::clipboard()->text());
}

void TListPropertyHelper::PasteClick()
{
    Assert(Items().GetOwnsObjects(), "The list does not own its items");
    std::vector<std::unique_ptr<QObject>> items = PasteItems(FDataSet);
    QList<int> rows;
    Items().Update([&] {
        for (std::unique_ptr<QObject>& item : items)
            rows.append(Items().Add(item.release()));
    });
    FGrid->SelectRows(rows);
}
