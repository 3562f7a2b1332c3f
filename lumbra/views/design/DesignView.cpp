#include "lumbra/views/design/DesignView.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/items/Designable.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/common/Hint.h"
#include "lumbra/views/design/ItemViewModels.h"
#include "lumbra/views/window/TabPages.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <algorithm>

namespace {

QList<TLumbraObjectDesignView*> DesignersOf(const TLumbraDesignView& tab)
{
    return tab.findChildren<TLumbraObjectDesignView*>(Qt::FindDirectChildrenOnly);
}

} // namespace

TLumbraDesignView::TLumbraDesignView(QWidget* parent) : TViewPanel(parent)
{
    // The user may look at another tab, and must be able to come back to apply the design.
    CheckedCast<TZentTabSheet>(parent)->SetTag(TTabPages::AlwaysAllowedTag);
}

void TLumbraDesignView::SetDesignModified(bool value)
{
    if (std::exchange(FDesignModified, value) != value)
        OnModifiedChange(this);
}

bool TLumbraDesignView::GetModified() const
{
    return FDesignModified || std::ranges::any_of(DesignersOf(*this), &TLumbraObjectDesignView::IsTyping);
}

void TLumbraDesignView::paintEvent(QPaintEvent*)
{
    if (std::ranges::any_of(DesignersOf(*this), &QWidget::isVisible))
        return;
    QPainter painter(this);
    Guard([&] { PaintHint(painter, *this, Localize("Select a table or a view, or create one in the Object menu.")); });
}

TLumbraObjectDesignView::TLumbraObjectDesignView(QWidget* parent) : TViewPanel(parent)
{
    hide();
}

void TLumbraObjectDesignView::Initialize(TClass sourceClass, TEditorContextRef context, const QString& identifier)
{
    FSourceClass = sourceClass;
    FContext = std::move(context);
    FPageKey = identifier + "_TabIndex";
    RecreateEditor(nullptr);
}

TVclHelper& TLumbraObjectDesignView::EditorHelper() const
{
    Assert(FEditorHelper != nullptr, "The designer has not been initialized");
    return *FEditorHelper;
}

void TLumbraObjectDesignView::RecreateEditor(QObject* source)
{
    const auto trace = TLogging::BeginProc("TLumbraObjectDesignView.RecreateEditor");
    FEditorHelper = CheckedCast<TVclHelper>(ObjectEditorClass().MakeObjectView(FSourceClass, this, FContext));
    FNeedRecreateEditor = false;
    FEditorHelper->CustomApplyChanges = true;
    FEditorHelper->SetTabIndex(GetKeyValueSettings()->GetValues(FPageKey).toInt());
    FEditorHelper->SetSource(source);
    ConnectEditor();
    OnChange(this);
}

void TLumbraObjectDesignView::ConnectEditor()
{
    const auto passOn = [this](TApplyChangesEvent& event) -> TApplyChangesEvent {
        return {this, [&event](QObject* sender, QObject* source, QObject* target) { event(sender, source, target); }};
    };
    TVclHelper& editor = EditorHelper();
    editor.BeforeApplyChanges = passOn(BeforeApplyChanges);
    editor.OnApplyChanges = passOn(OnApplyChanges);
    editor.AfterApplyChanges = passOn(AfterApplyChanges);
    editor.OnCancelChanges = {this, &TLumbraObjectDesignView::EditorCancelChanges};
    editor.OnTypingChange = {this, [this](QObject*) { OnTypingChange(this); }};
    editor.OnBufferChange = {this, [this](QObject*) { OnChange(this); }};
    editor.OnChange = {this, [this](QObject*) {
                           GetKeyValueSettings()->SetValues(FPageKey, QString::number(EditorHelper().GetTabIndex()));
                       }};
}

void TLumbraObjectDesignView::SetSource(QObject* value)
{
    if (value == GetSource())
        return;
    if (FNeedRecreateEditor)
        RecreateEditor(value);
    else
        EditorHelper().SetSource(value);
}

bool TLumbraObjectDesignView::GetShowConstraintNames() const
{
    return ShowConstraintNamesFlag();
}

void TLumbraObjectDesignView::SetShowConstraintNames(bool value)
{
    if (std::exchange(ShowConstraintNamesFlag(), value) == value)
        return;
    if (IsBeingEdited())
        FNeedRecreateEditor = true;
    else
        RecreateEditor(GetSource());
}

/// Without a source, a designer is only shown for a new object.
bool TLumbraObjectDesignView::IsBeingEdited() const
{
    return GetSource() ? EditorHelper().IsEdited() : GetVisible();
}

void TLumbraObjectDesignView::EditorCancelChanges(QObject* sender)
{
    if (FNeedRecreateEditor)
        RecreateEditor(GetSource());
    OnCancelChanges(sender);
}

void TLumbraObjectDesignView::ResetTab(QObject*)
{
    EditorHelper().SetTabIndex(0);
}

void TLumbraObjectDesignView::MetadataAfterRefresh(QObject*)
{
    const auto* source = CheckedCast<TDesignable>(GetSource());
    if (!source || IsBeingEdited())
        return;
    if (source->Stored != CheckedCast<TDesignable>(GetTarget())->Stored ||
        !SameObjectProperties(GetSource(), GetTarget()))
        EditorHelper().Reload();
}
