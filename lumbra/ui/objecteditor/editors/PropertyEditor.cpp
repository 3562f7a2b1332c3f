#include "lumbra/ui/objecteditor/editors/PropertyEditor.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/objecteditor/layout/ViewControls.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QEvent>
#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

class TWheelNeedsFocus : public QObject {
public:
    explicit TWheelNeedsFocus(QWidget& control) : QObject(&control)
    {
        control.setFocusPolicy(Qt::StrongFocus);
        control.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() != QEvent::Wheel || static_cast<QWidget*>(watched)->hasFocus())
            return false;
        event->ignore();
        return true;
    }
};

} // namespace

void TEditorRow::Fill(QWidget& control) const
{
    control.setAccessibleName(Descriptor.GetValue("Label"));
    control.setObjectName(Property.Name());
    Layout().addWidget(&control, 1);
}

void TEditorRow::FillWithEdit(QWidget& edit) const
{
    Fill(edit);
    new TWheelNeedsFocus(edit);
    View.Realign([&edit](const IUxGuide& guide) { edit.setMinimumWidth(LeastEditLetters * guide.GetHorzBaseUnits()); });
}

TZentButton& TEditorRow::AddSmallButton() const
{
    auto* button = new TZentButton(&Panel);
    button->SetCaption("...");
    Layout().addWidget(button);
    if (IsReadOnly())
        button->hide();
    View.Realign(
        [button](const IUxGuide& guide) { button->setFixedSize(guide.GetTextBoxHeight(), guide.GetTextBoxHeight()); });
    return *button;
}

void TVclPropertyEditor::AddPropertyEditor(const TPropertyInfo& property, const TProperty& descriptor,
                                           QObject& container, TObjectEditorHelper& helper) const
{
    Build({property, descriptor, *CheckedCast<QWidget>(&container), *CheckedCast<TVclHelper>(&helper)});
}

TPropertyEditorHelper::TPropertyEditorHelper(const TEditorRow& row, TShow show)
    : TEditorHelper(&row.View), FProperty(row.Property), FShow(std::move(show)), FReadOnly(row.IsReadOnly())
{}

QString TPropertyEditorHelper::GetText() const
{
    return VarToStr(GetValue());
}

void TPropertyEditorHelper::AddBindings()
{
    GetSource()->AddObserver({this, &TPropertyEditorHelper::SourceChanged});
    ShowValue();
}

void TPropertyEditorHelper::RemoveBindings()
{
    GetSource()->RemoveObserver({this, &TPropertyEditorHelper::SourceChanged});
}

void TPropertyEditorHelper::SourceChanged(QObject*, const QString& propertyName)
{
    if (propertyName.isEmpty() || SameText(propertyName, FProperty.Name()))
        ShowValue();
}

void TPropertyEditorHelper::ShowValue()
{
    if (FBusy || !GetSource())
        return;
    const QScopedValueRollback busy(FBusy, true);
    FShow(*this);
}

void TPropertyEditorHelper::Write(const QVariant& value)
{
    const auto showKeptValue = qScopeGuard([this] { Guard([this] { ShowValue(); }); });
    WriteTyped(value);
}

void TPropertyEditorHelper::WriteTyped(const QVariant& value)
{
    if (FBusy || FReadOnly || !GetSource())
        return;
    const QScopedValueRollback busy(FBusy, true);
    if (FProperty.Kind() == TTypeKind::Object)
        FProperty.SetObject(GetSource(), value.value<QObject*>());
    else
        FProperty.SetValue(GetSource(), value);
}

void TPropertyEditorHelper::WriteAnswer(const std::function<std::optional<QVariant>()>& ask)
{
    const QPointer self(this);
    const QPointer<QObject> buffer = GetSource();
    const std::optional<QVariant> answer = buffer ? ask() : std::nullopt;
    if (answer && self && buffer && buffer == GetSource())
        Write(*answer);
}

QString LiteralCaption(QString text)
{
    return text.replace("&", "&&");
}
