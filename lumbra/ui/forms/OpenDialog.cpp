#include "lumbra/ui/forms/OpenDialog.h"

#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/FileDialog.h"
#include "platform/ui/Modal.h"

#include <QDateTime>
#include <QHeaderView>
#include <QRegularExpression>
#include <QScreen>
#include <QTreeView>

namespace {

/// Qt's dialog would show "88....KiB" and "26 Dec...:58:36".
void MakeRoomForDetails(QFileDialog& dialog)
{
    const auto* files = dialog.findChild<QTreeView*>("treeView");
    if (!files)
        return;
    const QLocale locale = QLocale::system();
    const QStringList samples = {"a_rather_long_name_of_a_file.sqlite3", locale.formattedDataSize(1'000'000),
                                 "SQLite3 database",
                                 locale.toString(QDateTime::currentDateTime(), QLocale::ShortFormat)};
    QHeaderView& header = *files->header();
    for (int column = 0; column < samples.size(); ++column) {
        const int needed = files->fontMetrics().horizontalAdvance(samples[column] + "MM");
        header.resizeSection(column, std::max(header.sectionSize(column), needed));
    }
    constexpr int Margins = 70;
    const int places = dialog.findChild<QWidget*>("sidebar")->minimumWidth();
    const QSize wished = dialog.size().expandedTo({places + header.length() + Margins, 0});
    dialog.resize(wished.boundedTo(dialog.screen()->availableSize()));
}

} // namespace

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
    TFileDialog dialog(FTitle, FInitialDir);
    dialog.setAttribute(Qt::WA_QuitOnClose, false);
    dialog.setAcceptMode(FIsSaveDialog ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    const bool mustExist = FOptions.testFlag(ofFileMustExist) && !FIsSaveDialog;
    dialog.setFileMode(mustExist ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setOption(QFileDialog::HideNameFilterDetails);
    dialog.setSupportedSchemes({"file"});
    if (!FFilter.isEmpty())
        dialog.setNameFilters(ToNameFilters(FFilter));
    if (!proposal.isEmpty())
        dialog.selectFile(proposal);
    MakeRoomForDetails(dialog);
    if (RunModal(dialog) != QDialog::Accepted || dialog.selectedFiles().isEmpty())
        return std::nullopt;
    return dialog.selectedFiles().first();
}

QString TOpenDialogVcl::WithDefaultExt(const QString& name) const
{
    // "copy 27.12.2026" has none, and "copy 2026.12.27." has its dot already.
    static const QRegularExpression ownExtension("\\.\\p{L}[^.\\s]*$");
    const QFileInfo file(name);
    const bool opensExisting = !FIsSaveDialog && file.exists();
    const QString extension = FDefaultExt.section(u'.', -1);
    // A folder's name ends with a slash, and must not become that of a hidden file in it.
    if (extension.isEmpty() || file.fileName().isEmpty() || file.fileName().contains(ownExtension) || opensExisting)
        return name;
    return name + (name.endsWith(u'.') ? "" : ".") + extension;
}

bool TOpenDialogVcl::Confirm(const QString& name) const
{
    const QFileInfo file(name);
    if (!file.exists() && FOptions.testFlag(ofFileMustExist)) {
        ShowMessageDlg(Localize("%s\nFile not found.", file.fileName()), mtWarning);
        return false;
    }
    return !FIsSaveDialog || !FOptions.testFlag(ofOverwritePrompt) || MaySaveTo(name);
}

THook<bool(const QString&)>& FileInUseHook()
{
    static THook<bool(const QString&)> hook([](const QString&) { return false; });
    return hook;
}

bool MaySaveTo(const QString& fileName)
{
    if (!FileInUseHook()(fileName))
        return MayOverwrite(fileName);
    ShowMessageDlg(Localize("File %s belongs to an open database.", fileName), mtWarning);
    return false;
}

bool MayOverwrite(const QString& fileName)
{
    const QFileInfo file(fileName);
    const QString question = Localize("%s already exists.\nDo you want to replace it?", file.fileName());
    return !file.exists() || ConfirmLoss(question);
}
