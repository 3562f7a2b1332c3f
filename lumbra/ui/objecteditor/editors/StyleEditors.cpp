#include "lumbra/ui/objecteditor/editors/StyleEditors.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/ColorBox.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/settings/HighlighterList.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Modal.h"

#include <QFontDialog>

namespace {

/// The controls of a row whose top line ends in a Modify button.
struct TModifyPanel {
    explicit TModifyPanel(const TEditorRow& row)
        : Panel(new QWidget(&row.Panel)), Grid(new QGridLayout(Panel)),
          Button(new TZentButton(Localize("Modify"), mrNone, Panel))
    {
        row.Fill(*Panel);
        Grid->setContentsMargins({});
        Grid->addWidget(Button, 0, 1);
        Grid->setColumnStretch(0, 1);
        Grid->setRowStretch(1, 1);
        if (row.IsReadOnly())
            Button->hide();
    }

    QWidget* Panel;
    QGridLayout* Grid;
    TZentButton* Button;
};

void ModifyFont(TPropertyEditorHelper& helper)
{
    TFont font;
    helper.WriteAnswer([&]() -> std::optional<QVariant> {
        font.Assign(*CheckedCast<TFont>(helper.GetObject()));
        QFontDialog dialog(font.ToQFont());
        dialog.setAttribute(Qt::WA_QuitOnClose, false);
        if (RunModal(dialog) != QDialog::Accepted)
            return std::nullopt;
        font.Assign(dialog.selectedFont());
        return QVariant::fromValue<QObject*>(&font);
    });
}

} // namespace

bool TVclColorPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return property.Type() == QMetaType::fromType<TColor>();
}

void TVclColorPropertyEditor::Build(const TEditorRow& row) const
{
    auto* box = new TZentColorBox(&row.Panel);
    box->setEnabled(!row.IsReadOnly());
    row.FillWithEdit(*box);
    auto* helper = new TPropertyEditorHelper(
        row, [box](TPropertyEditorHelper& value) { box->SetSelected(TColor(value.GetValue().toInt())); });
    box->OnChange = {helper, [=](QObject*) { helper->Write(box->GetSelected().Value); }};
}

bool TVclFontPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return property.ObjectClass() == TClass::Of<TFont>();
}

void TVclFontPropertyEditor::Build(const TEditorRow& row) const
{
    const TModifyPanel controls(row);
    auto* name = new TZentLabel({}, controls.Panel);
    name->SetLayout(tlCenter);
    auto* sample = new TZentLabel("AaBbYyZz", controls.Panel);
    sample->setAlignment(Qt::AlignCenter);
    controls.Grid->addWidget(name, 0, 0);
    controls.Grid->addWidget(sample, 1, 0, 1, 2);

    auto* helper = new TPropertyEditorHelper(row, [=](TPropertyEditorHelper& value) {
        auto* font = CheckedCast<TFont>(value.GetObject());
        Assert(font != nullptr, "The property holds no font");
        name->setText(Format("%s, %d", font->GetName(), font->GetSize()));
        sample->SetFont(font);
    });
    controls.Button->OnClick = {helper, [helper](QObject*) { ModifyFont(*helper); }};
}

bool TVclHighlighterListPropertyEditor::HandlesProperty(const TPropertyInfo& property, const TProperty&) const
{
    return property.ObjectClass() == TClass::Of<TZentSyntaxHighlighterList>();
}

void TVclHighlighterListPropertyEditor::Build(const TEditorRow& row) const
{
    const TModifyPanel controls(row);
}
