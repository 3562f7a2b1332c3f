#include "lumbra/ui/forms/OpenDialog.h"

#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Modal.h"

#include <QFileDialog>

QStringList ToNameFilters(const QString& filter)
{
    const QStringList parts = filter.split(u'|');
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        QStringList patterns;
        for (const QString& part : parts[i + 1].split(u';', Qt::SkipEmptyParts)) {
            const QString pattern = part.trimmed() == "*.*" ? "*" : part.trimmed();
            patterns << pattern << pattern.toLower() << pattern.toUpper();
        }
        patterns.removeDuplicates();
        filters.append(parts[i].trimmed() + " (" + patterns.join(u' ') + ")");
    }
    return filters;
}

bool TOpenDialogVcl::Execute()
{
    QString proposal = FFileName;
    while (const std::optional<QString> typed = AskForName(proposal)) {
        proposal = WithDefaultExt(*typed);
        if (Confirm(proposal)) {
            FFileName = proposal;
            return true;
        }
    }
    return false;
}

std::optional<QString> TOpenDialogVcl::AskForName(const QString& proposal) const
{
    // Qt would propose a folder that is not there as the name of the file.
    QFileDialog dialog(nullptr, FTitle, QFileInfo(FInitialDir).isDir() ? FInitialDir : QString());
    dialog.setAttribute(Qt::WA_QuitOnClose, false);
    dialog.setAcceptMode(FIsSaveDialog ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    const bool mustExist = FOptions.testFlag(ofFileMustExist) && !FIsSaveDialog;
    dialog.setFileMode(mustExist ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setOptions(QFileDialog::DontConfirmOverwrite | QFileDialog::HideNameFilterDetails);
    dialog.setSupportedSchemes({"file"});
    if (!FFilter.isEmpty())
        dialog.setNameFilters(ToNameFilters(FFilter));
    if (!proposal.isEmpty())
        dialog.selectFile(proposal);
    if (RunModal(dialog) != QDialog::Accepted || dialog.selectedFiles().isEmpty())
        return std::nullopt;
    return dialog.selectedFiles().first();
}

QString TOpenDialogVcl::WithDefaultExt(const QString& name) const
{
    const QFileInfo file(name);
    const bool opensExisting = !FIsSaveDialog && file.exists();
    const QString extension = FDefaultExt.section(u'.', -1);
    if (extension.isEmpty() || file.fileName().contains(u'.') || opensExisting)
        return name;
    return name + u'.' + extension;
}

bool TOpenDialogVcl::Confirm(const QString& name) const
{
    const QFileInfo file(name);
    if (!file.exists() && FOptions.testFlag(ofFileMustExist)) {
        ShowMessageDlg(Localize("%s\nFile not found.", file.fileName()), mtWarning);
        return false;
    }
    return !FIsSaveDialog || !FOptions.testFlag(ofOverwritePrompt) || MayOverwrite(name);
}

bool MayOverwrite(const QString& fileName)
{
    const QFileInfo file(fileName);
    const QString question = Localize("%s already exists.\nDo you want to replace it?", file.fileName());
    return !file.exists() || CreateMessageDialog(question, mtConfirmation, mbYes | mbNo, mbNo)->ShowModal() == mrYes;
}
