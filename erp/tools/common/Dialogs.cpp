#include "erp/tools/common/Dialogs.h"

#include "platform/ui/FileDialog.h"
#include "platform/ui/Modal.h"

#include <QApplication>
#include <QInputDialog>
#include <QMessageBox>
#include <QPushButton>

namespace {

int ShowBox(QMessageBox::Icon icon, const QString& title, QString text, QMessageBox::StandardButtons buttons)
{
    QMessageBox box(icon, title, text.replace('\r', '\n'), buttons);
    box.setTextFormat(Qt::PlainText);
    if (buttons.testFlag(QMessageBox::Yes)) {
        box.button(QMessageBox::Yes)->setText("&Sim");
        box.button(QMessageBox::No)->setText("&Não");
        box.setDefaultButton(QMessageBox::No);
    }
    return RunModal(box);
}

std::optional<QString> Choose(const QString& title, QFileDialog::FileMode mode, const QString& start,
                              const TFileKind& kind = {})
{
    TFileDialog dialog(title);
    dialog.setFileMode(mode);
    dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    if (!start.isEmpty())
        dialog.setDirectory(start);
    if (!kind.Filter.isEmpty())
        dialog.setNameFilter(kind.Filter);
    dialog.setDefaultSuffix(kind.DefaultSuffix);
    dialog.setLabelText(QFileDialog::LookIn, "Examinar:");
    dialog.setLabelText(QFileDialog::FileName, "Nome:");
    dialog.setLabelText(QFileDialog::FileType, "Tipo:");
    dialog.setLabelText(QFileDialog::Accept, "Escolher");
    dialog.setLabelText(QFileDialog::Reject, "Cancelar");
    if (RunModal(dialog) != QDialog::Accepted || dialog.selectedFiles().isEmpty())
        return std::nullopt;
    return dialog.selectedFiles().first();
}

} // namespace

void Inform(const QString& text)
{
    ShowBox(QMessageBox::Information, "Informação", text, QMessageBox::Ok);
}

void ShowError(const QString& text)
{
    ShowBox(QMessageBox::Critical, "Erro", text, QMessageBox::Ok);
}

bool Confirm(const QString& question)
{
    return ShowBox(QMessageBox::Question, "Confirmação", question, QMessageBox::Yes | QMessageBox::No) ==
           QMessageBox::Yes;
}

std::optional<QString> AskText(const QString& title, const QString& label)
{
    QInputDialog dialog;
    dialog.setWindowTitle(title);
    dialog.setLabelText(label);
    dialog.setCancelButtonText("Cancelar");
    return RunModal(dialog) == QDialog::Accepted ? std::optional(dialog.textValue()) : std::nullopt;
}

std::optional<QString> ChooseFolder(const QString& start)
{
    return Choose("Escolher pasta", QFileDialog::Directory, start);
}

std::optional<QString> ChooseFile(const TFileKind& kind, const QString& startFolder)
{
    return Choose("Escolher arquivo", QFileDialog::AnyFile, startFolder, kind);
}
