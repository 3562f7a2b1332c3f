#include "lumbra/ui/objecteditor/Startup.h"

#include "lumbra/ui/objecteditor/dialogs/InputQuery.h"
#include "lumbra/ui/objecteditor/editors/ChoiceEditors.h"
#include "lumbra/ui/objecteditor/editors/StyleEditors.h"
#include "lumbra/ui/objecteditor/editors/TextEditors.h"
#include "lumbra/ui/objecteditor/layout/VclObjectEditor.h"
#include "lumbra/ui/objecteditor/lists/ObjectListEditor.h"

namespace {

template <class... Descriptors>
void RegisterDescriptors(TStartup& startup)
{
    (TObjectEditor::RegisterAttribute<Descriptors>(startup), ...);
}

template <class... Editors>
void RegisterEditors(TStartup& startup)
{
    (TObjectEditor::RegisterPropertyEditor(startup, PropertyEditorOf<Editors>()), ...);
}

} // namespace

void StartObjectEditor(TStartup& startup)
{
    // Later entries win, and TBaseListProperty takes every property: what stands before it is never automatic.
    RegisterDescriptors<TProperty, TStringProperty, TBaseListProperty, TFileNameProperty, TPickListProperty,
                        TCheckListProperty, TDirectoryNameProperty, TFieldListProperty>(startup);
    RegisterEditors<TVclBooleanPropertyEditor, TVclCheckListPropertyEditor, TVclIntegerPropertyEditor,
                    TVclColorPropertyEditor, TVclStringPropertyEditor, TVclComboPropertyEditor,
                    TVclDirectoryNamePropertyEditor, TVclMemoPropertyEditor, TVclFieldListPropertyEditor,
                    TVclFileNamePropertyEditor, TVclObjectListPropertyEditor, TVclRadioPropertyEditor,
                    TVclFontPropertyEditor, TVclHighlighterListPropertyEditor>(startup);
    RegisterObjectViewModel<TInputQuery, TInputQueryViewModel>(startup);
    SetObjectEditorClass(startup, std::make_unique<TVclObjectEditor>());
}
