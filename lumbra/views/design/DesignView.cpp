#include "lumbra/views/design/DesignView.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/items/Designable.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/design/ItemViewModels.h"
#include "lumbra/views/window/TabPages.h"

TLumbraDesignView::TLumbraDesignView(QWidget* parent) : TViewPanel(parent)
{
    // A cell may be committed by leaving the tab, and the user must be able to come back to apply it.
    CheckedCast<TZentTabSheet>(parent)->SetTag(TTabPages::AlwaysAllowedTag);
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
