#include "lumbra/shell/common/FileDialog.h"

#include "lumbra/ui/forms/DialogServices.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Localize.h"

#include <QFileInfo>

std::optional<QString> ShowFileDialog(const TFileKind& kind, IKeyValueSettings& storedValues, TFileDialogMode mode,
                                      const QString& fileName)
{
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetIsSaveDialog(mode == TFileDialogMode::Save);
    dialog->SetOptions(dialog->GetOptions() | (mode == TFileDialogMode::Save ? ofOverwritePrompt : ofFileMustExist));
    dialog->SetDefaultExt(kind.Pattern);
    dialog->SetFilter(
        Format("%s (%s)|%s|%s (*.*)|*.*", kind.Description, kind.Pattern, kind.Pattern, Localize("All files")));
    const QFileInfo file(fileName);
    dialog->SetInitialDir(file.isFile() ? file.absolutePath() : storedValues.GetValues(kind.FolderKey));
    dialog->SetFileName(fileName);
    if (!dialog->Execute())
        return std::nullopt;
    storedValues.SetValues(kind.FolderKey, QFileInfo(dialog->GetFileName()).absolutePath());
    return dialog->GetFileName();
}
