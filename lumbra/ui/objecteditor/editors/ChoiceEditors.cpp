#include "lumbra/ui/objecteditor/editors/ChoiceEditors.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Lists.h"
#include "platform/rtl/Guard.h"

namespace {

/// The values behind the items of a descriptor, as texts that the property takes.
QStringList ValuesOf(const TEditorRow& row, const TBaseListProperty& descriptor)
{
    if (row.Property.Kind() != TTypeKind::Enumeration && row.Property.Kind() != TTypeKind::Set)
        return descriptor.Items;
    const QStringList names = MemberNames(row.Property);
    Assert(names.size() == descriptor.Items.size(), "The descriptor needs one item for each member");
    return names;
}

template <class Button>
QList<Button*> AddButtons(const TEditorRow& row, const TBaseListProperty& descriptor)
{
    auto* panel = new QWidget(&row.Panel);
    panel->setEnabled(!row.IsReadOnly());
    row.Fill(*panel);
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins({});
    column->setSpacing(0);

    QList<Button*> buttons;
    for (int index = 0; index < descriptor.Items.size(); ++index) {
        buttons.append(new Button(LiteralCaption(descriptor.GetDisplayValue(index)), panel));
        column->addWidget(buttons.last());
    }
    return buttons;
}

/// -1 checks none, which buttons that exclude each other would refuse.
void CheckOnly(const QList<TZentRadioButton*>& buttons, int checked)
{
    for (int index = 0; index < buttons.size(); ++index) {
        buttons[index]->setAutoExclusive(false);
        buttons[index]->setChecked(index == checked);
        buttons[index]->setAutoExclusive(true);
    }
}

/// A fixed list shows a value that is not among the items as it is, with none of them chosen.
void ShowChoice(TZentComboBox& box, const QStringList& items, const QString& value)
{
    if (box.GetItems()->Lines() != items)
        box.GetItems()->SetLines(items);
    if (box.isEditable()) {
        if (box.currentText() != value)
            box.SetText(value);
        return;
    }
    // In this order: an empty placeholder makes Qt choose the first item.
    box.setPlaceholderText(value);
    box.setCurrentIndex(IndexOfChoice(items, value));
}

void BindEnumerationList(const TEditorRow& row, const TPickListProperty& descriptor, TZentComboBox& box)
{
    const QStringList values = ValuesOf(row, descriptor);
    box.GetItems()->SetLines(descriptor.Items);
    auto* helper = new TPropertyEditorHelper(row, [&box, values](TPropertyEditorHelper& value) {
        box.setCurrentIndex(int(values.indexOf(value.GetText())));
    });
    ConnectGuarded(&box, &QComboBox::currentIndexChanged, helper, [helper, values](int index) {
        if (index >= 0)
            helper->Write(values[index]);
    });
}

void BindTextList(const TEditorRow& row, const TPickListProperty& descriptor, TZentComboBox& box)
{
    auto* helper = new TPropertyEditorHelper(
        row, [&box, fixed = descriptor.Items, getItems = descriptor.OnGetItems](TPropertyEditorHelper& value) {
            TStringList items(fixed);
            getItems(&value, value.GetSource(), items);
            ShowChoice(box, items.Lines(), value.GetText());
        });
    box.OnDropDown = {helper, [helper](QObject*) { helper->ShowValue(); }};
    if (box.isEditable()) {
        box.OnChange = {helper, [helper, &box](QObject*) { helper->WriteTyped(box.currentText()); }};
        return;
    }
    ConnectGuarded(&box, &QComboBox::currentIndexChanged, helper, [helper, &box](int index) {
        if (index >= 0)
            helper->Write(box.itemText(index));
    });
}

} // namespace

bool TVclBooleanPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return property.Kind() == TTypeKind::Boolean;
}

void TVclBooleanPropertyEditor::Build(const TEditorRow& row) const
{
    auto* box = new TZentCheckBox(row.Descriptor.GetValue("Caption"), &row.Panel);
    box->setEnabled(!row.IsReadOnly());
    row.Fill(*box);
    auto* helper =
        new TPropertyEditorHelper(row, [box](TPropertyEditorHelper& value) { box->setChecked(value.GetOrdinal()); });
    box->OnClick = {helper, [=](QObject*) { helper->Write(box->isChecked()); }};
}

int TVclButtonListEditor::GetHeightUnits(const TProperty& descriptor) const
{
    return int(CheckedCast<const TBaseListProperty>(&descriptor)->Items.size());
}

bool TVclCheckListPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return TCheckListProperty::HandlesProperty(property);
}

void TVclCheckListPropertyEditor::Build(const TEditorRow& row) const
{
    const auto& descriptor = *CheckedCast<const TCheckListProperty>(&row.Descriptor);
    const QStringList members = ValuesOf(row, descriptor);
    const QList<TZentCheckBox*> boxes = AddButtons<TZentCheckBox>(row, descriptor);
    auto* helper = new TPropertyEditorHelper(row, [=](TPropertyEditorHelper& value) {
        const QStringList included = value.GetText().split(u',');
        for (int index = 0; index < boxes.size(); ++index)
            boxes[index]->setChecked(included.contains(members[index]));
    });

    const TNotifyEvent write{helper, [=](QObject*) {
                                 QStringList included;
                                 for (int index = 0; index < boxes.size(); ++index) {
                                     if (boxes[index]->isChecked())
                                         included.append(members[index]);
                                 }
                                 helper->Write("[" + included.join(u',') + "]");
                             }};
    for (TZentCheckBox* box : boxes)
        box->OnClick = write;
}

bool TVclRadioPropertyEditor::HandlesProperty(const TPropertyInfo&, const TProperty& descriptor) const
{
    const auto* pickList = dynamic_cast<const TPickListProperty*>(&descriptor);
    return pickList && pickList->EditorType == plRadioGroup;
}

void TVclRadioPropertyEditor::Build(const TEditorRow& row) const
{
    const auto& descriptor = *CheckedCast<const TPickListProperty>(&row.Descriptor);
    const QStringList values = ValuesOf(row, descriptor);
    const QList<TZentRadioButton*> buttons = AddButtons<TZentRadioButton>(row, descriptor);
    auto* helper = new TPropertyEditorHelper(
        row, [=](TPropertyEditorHelper& value) { CheckOnly(buttons, IndexOfChoice(values, value.GetText())); });
    for (int index = 0; index < buttons.size(); ++index)
        buttons[index]->OnClick = {helper, [helper, value = values[index]](QObject*) { helper->Write(value); }};
}

bool TVclComboPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const
{
    const auto* pickList = dynamic_cast<const TPickListProperty*>(&descriptor);
    return TPickListProperty::HandlesProperty(property) || (pickList && pickList->EditorType != plRadioGroup);
}

void TVclComboPropertyEditor::Build(const TEditorRow& row) const
{
    const auto& descriptor = *CheckedCast<const TPickListProperty>(&row.Descriptor);
    const bool enumeration = row.Property.Kind() == TTypeKind::Enumeration;
    TZentComboBox& box = *new TZentComboBox(&row.Panel);
    box.SetStyle(!enumeration && descriptor.EditorType == plDropDown ? csDropDown : csDropDownList);
    box.setMaxVisibleItems(PickListRows);
    box.setEnabled(!row.IsReadOnly());
    row.FillWithEdit(box);
    if (enumeration)
        BindEnumerationList(row, descriptor, box);
    else
        BindTextList(row, descriptor, box);
}
