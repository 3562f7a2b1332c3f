#include "erp/tools/setwell/backups/RestauraBackup.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/tools/common/Dialogs.h"
#include "erp/tools/setwell/backups/FirebirdRestore.h"
#include "platform/rtl/Format.h"
#include "platform/system/Machine.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QDir>
#include <QPlainTextEdit>

#include <filesystem>

namespace {

constexpr const char* CausesInArchive =
    "Possíveis erros: \r"
    "Arquivo ZIP corrompido, tente extrair com o 7Zip ou com o Winrar manualmente.\r"
    "Arquivo ZIP do backup antigo, as versões são incompatíveis.\r"
    "DLL do firebird não é a mesma da instalação.\r"
    "Caso o arquivo ZIP esteja corrompido, favor baixar o backup de outro horário, este não tem como fazer funcionar.\r"
    "Backup corrompido ou danificado por instabilidade da internet ou rede, Favor pegar o próximo backup ou agendar um "
    "novo.";

/// A folder of the server's that is closed to this user may well be there.
bool IsKnownMissing(const QString& folder)
{
    std::error_code unknown;
    return std::filesystem::status(QFile::encodeName(folder).constData(), unknown).type() ==
           std::filesystem::file_type::not_found;
}

void Delete(const QString& fileName)
{
    if (QFile file(fileName); !file.remove())
        ShowError(Format("Não foi possível apagar %s: %s", fileName, file.errorString()));
}

} // namespace

TFrmRestoreBackup::TFrmRestoreBackup(TSettings settings, const TModelEstacao& estacao, QWidget* owner)
    : TToolForm("Restauração", owner), FSettings(std::move(settings))
{
    FServidor->setObjectName("Servidor");
    QWidget* fields =
        Group("Restaurar em",
              Table({{"Servidor", Row({FServidor, "Porta", FPorta})},
                     {"Banco", FBanco, NewBrowseButton("Escolher o banco", [this] { ChooseTarget(); })},
                     {"Arquivo", FArquivo, NewBrowseButton("Escolher o backup", [this] { ChooseBackup(); })}}));
    QWidget* buttons = Panel(Row({TStretch(), FRestaura, NewButton("Cancela", [this] { Close(); })}));
    setLayout(Column({fields, FMessages, ProgressBar(), buttons}));
    SwitchOffWhileBusy({fields, buttons});
    MoveOnWithEnter();
    AddShortcut(Qt::Key_Escape, [this] { Close(); });
    resize(720, 460);
    FArquivo->setFocus();

    const QString folder = ExtractFilePath(estacao.ArquivoFDB);
    if (QFileInfo(folder).isDir())
        FStartFolder = folder;
    if (!folder.isEmpty() && !IsKnownMissing(folder)) {
        FBanco->setText(ProposedTarget(NativePath(estacao.ArquivoFDB)));
        FPorta->setText(QString::number(estacao.Porta));
    }
}

void TFrmRestoreBackup::ChooseBackup()
{
    const std::optional<QString> file = ChooseFile({"Firebird backup (*.FBK *.ZIP)", "FBK"}, FStartFolder);
    if (!file)
        return;
    FArquivo->setText(*file);
    if (FBanco->text().trimmed().isEmpty())
        FBanco->setText(ProposedTarget(*file));
    FRestaura->setFocus();
}

void TFrmRestoreBackup::ChooseTarget()
{
    if (const std::optional<QString> file = ChooseFile({"Firebird banco (*.FDB)", "FDB"}, FStartFolder)) {
        FBanco->setText(*file);
        FArquivo->setFocus();
    }
}

bool TFrmRestoreBackup::Check(bool sound, TEditField& field, const QString& complaint)
{
    if (sound)
        return true;
    ShowError(complaint);
    field.setFocus();
    return false;
}

std::optional<TFirebirdRestore> TFrmRestoreBackup::CheckedFields()
{
    const QFileInfo source(FArquivo->text().trimmed());
    const QString target = FBanco->text().trimmed();
    if (!Check(!source.filePath().isEmpty(), *FArquivo, "Favor informar a origem da cópia de segurança!") ||
        !Check(source.isFile() && source.isReadable(), *FArquivo,
               Format("O arquivo %s não existe ou não pode ser lido!", source.filePath())) ||
        !Check(!target.isEmpty(), *FBanco, "Favor informar o banco de destino!"))
        return std::nullopt;
    const QString host = FServidor->text().trimmed();
    // The server may see other folders than we do, even on this machine.
    const QString folder = ExtractFilePath(target);
    if (!folder.isEmpty() && IsKnownMissing(folder) && IsThisMachine(host) &&
        !Confirm(Format("A pasta %s não existe neste computador. Deseja continuar?", folder))) {
        FBanco->setFocus();
        return std::nullopt;
    }
    return TFirebirdRestore{
        .Server = {.Host = host,
                   .Port = FPorta->text().isEmpty() ? TFirebirdServer::DefaultPort : FPorta->text().toInt(),
                   .Password = FSettings.Get(Setting::FirebirdAdminPassword)},
        .Source = source.filePath(),
        .Target = target};
}

void TFrmRestoreBackup::Restaurar()
{
    const std::optional<TFirebirdRestore> fields = CheckedFields();
    if (!fields)
        return;
    const TFirebirdRestore& restore = *fields;
    using enum TFirebirdRestore::TExisting;
    const auto existing = restore.WouldReplace() ? IsReplaced : IsRefused;
    if (existing == IsReplaced &&
        !Confirm(Format("O banco %s já existe. Deseja substituí-lo pelo backup?", restore.Target)))
        return;

    FMessages->clear();
    try {
        QString backupFile;
        RunOnWorker(
            [&] { backupFile = restore.Run(existing, [this](const QString& line) { AppendLine(*FMessages, line); }); },
            TClosing::IsRefused);
        Inform("Restore efetuado com sucesso!\r" +
               Format(existing == IsReplaced
                          ? "O banco %s foi substituído."
                          : "Os dados estão no novo banco %s. Os outros bancos continuam como estavam.",
                      restore.Target));
        OfferToDelete(restore, backupFile);
    } catch (const EIndexesMissing& failure) {
        QString outcome = Format("Todos os registros foram restaurados em %s, mas faltam índices.", failure.Database);
        if (existing == IsReplaced)
            outcome += Format("\nO banco %s não foi substituído.", restore.Target);
        // Whoever mends the database needs these lines, so the window stays open.
        FMessages->setPlainText(outcome + "\n\n" + failure.Reasons.join('\n'));
        return ShowError(outcome + "\nA janela mostra quais, e por quê.");
    } catch (const EArchiveError& failure) {
        ShowError(Format("Erro ao tentar restaurar o backup!\r%s\r%s", failure.Message(), CausesInArchive));
    } catch (const Exception& failure) {
        ShowError("Erro ao tentar restaurar o backup!\r" + failure.Message());
    }
    SetModalResult(mrOk);
}

void TFrmRestoreBackup::OfferToDelete(const TFirebirdRestore& restore, const QString& backupFile)
{
    if (restore.SourceIsArchive() &&
        Confirm(Format("O arquivo %s foi descompactado só para a restauração.\rDeseja apagá-lo?", backupFile))) {
        Delete(backupFile);
        // The folder that it was unpacked into stays if the archive held more.
        QDir().rmdir(QFileInfo(backupFile).path());
    }
    if (Confirm(Format("O arquivo %s é o próprio backup.\rDeseja apagá-lo?", restore.Source)))
        Delete(restore.Source);
}
