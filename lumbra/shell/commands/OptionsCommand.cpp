#include "lumbra/shell/commands/OptionsCommand.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/settings/Settings.h"

TOptionsCommand::TOptionsCommand(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    Answer("acToolsOptions", [this] { ShowOptions(); });
}

void TOptionsCommand::ShowOptions()
{
    TLumbraSettings& settings = FMain.Settings();
    settings.GetFileAssociations()->Refresh();
    TObjectEditor& editor = ObjectEditorClass();
    if (!FForm)
        FForm = editor.CreateFormContainer("Settings_Editor");
    if (!FHelper)
        FHelper = editor.MakeObjectView(ClassOf(&settings), FForm.get());
    // The same source again would keep the values of the last opening.
    FHelper->SetSource(nullptr);
    FHelper->SetSource(&settings);
    editor.ShowFormContainer(FForm.get());
}
