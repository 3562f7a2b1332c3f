#include "erp/services/vaultkeep/Division.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "erp/services/vaultkeep/BackupRun.h"
#include "erp/services/vaultkeep/Doubts.h"
#include "erp/services/vaultkeep/FileContent.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QDir>

using namespace std::chrono_literals;

namespace {

// Until then a damaged archive may be one that another program is still writing.
constexpr auto SettlingTime = 1h;

const QString CheckFailed = "Erro arquivo ZIP. ";

/// None for a folder that is missing, unreadable or not set.
QStringList FilesIn(const QString& folder, const QString& pattern)
{
    return folder.isEmpty() ? QStringList() : QDir(NativePath(folder)).entryList({pattern}, QDir::Files, QDir::Name);
}

void Delete(const QString& path)
{
    if (QFile file(path); !file.remove() && file.exists())
        throw EStreamError(Format("Cannot delete file \"%s\": %s", path, file.errorString()));
}

/// The base name of the archive that a part or a manifest was made from; empty for any other file.
QString ArchiveOfFragment(const QString& name)
{
    return UpperCase(IsPartName(name, BaseNameOf(name)) ? BaseNameOf(name) : BaseOfManifest(name));
}

/// The database that one of our own archives was made from; empty for any other file.
QString SistemaDaCopia(const QString& path)
{
    return SistemaDoArquivo(UpperCase(BaseNameOf(path)));
}

} // namespace

void TDivision::Tick()
{
    if (FContext.BeginTick("TDivisaoTimer")) {
        FContext.ForEachActiveStation([this](const TModelEstacao& estacao) { RegistrarArquivos(estacao); });
        // First, since it may free the space that the next split needs.
        FContext.FailureOf([this] { DeleteOrphanedFragments(); });
        DividirArquivos();
    }
    FContext.Log("TDivisaoTimer fim execução");
}

void TDivision::RegistrarArquivos(const TModelEstacao& estacao)
{
    for (const QString& name : FilesIn(estacao.DiretorioBKP, "*.ZIP")) {
        const QString path = JoinPath(estacao.DiretorioBKP, name);
        const std::optional<QString> failure = FContext.FailureOf([&] {
            if (BelongsToAnotherStation(estacao, path))
                return;
            if (FContext.DM.Arquivos.totalArquivoPor(path, estacao.Plataforma) == 0)
                FContext.RegisterArchive(estacao, path);
            else
                DeleteIfOld(estacao, path);
        });
        if (failure)
            FContext.Note(estacao, *failure);
    }
}

// Stations may share a backup folder, and the first of them must not file the backups of all under its own branch.
bool TDivision::BelongsToAnotherStation(const TModelEstacao& estacao, const QString& path) const
{
    const QString sistema = SistemaDaCopia(path);
    if (sistema.isEmpty() || sistema == estacao.identificarSistema())
        return false;
    const QList<TModelEstacao> stations = FContext.DM.Estacoes.listagemAtivas();
    return std::any_of(stations.begin(), stations.end(), [&](const TModelEstacao& other) {
        return other.Plataforma == estacao.Plataforma && other.identificarSistema() == sistema &&
               JoinPath(other.DiretorioBKP, ExtractFileName(path)) == path;
    });
}

void TDivision::DeleteIfOld(const TModelEstacao& estacao, const QString& path)
{
    const qint64 days = WholeDays(FContext.AgeOfFile(path));
    const bool done = FContext.DM.Arquivos.verificarSincronizado(path, estacao.Plataforma);
    FContext.Log(Format("Arquivo: %s; Existe: %s; Idade Arquivo: %d dias; Já Sincronizado: %s", path,
                        TrueOrFalse(QFile::exists(path)), days, TrueOrFalse(done)));
    if (!done || !FFinished.IsUnchanged(estacao, path) || days <= estacao.ExcluirApos)
        return;
    const QString sistema = SistemaDaCopia(path);
    const bool isOurs = !sistema.isEmpty() && sistema == estacao.identificarSistema();
    // Somebody's own file may have no other copy.
    if (!isOurs && std::ranges::none_of(FContext.DM.Arquivos.listagemEncerrados(path), &TModelArquivo::Sincronizado))
        return;

    // The same file has a row for each platform that it goes to, and their stations may reach it by different paths.
    for (const TModelArquivo& waiting : WaitingArchives())
        if (waiting.Estacao.isSituacaoAtiva() && QFileInfo(LocateFile(waiting.Nome)) == QFileInfo(path))
            return;
    if (FFinished.IsReplacedOutside(path))
        return;
    FContext.Log("Backup antigo para excluir " + ExtractFileName(path));
    Delete(path);
    FFinished.Forget(path);
    ForgetDoubt(path);
}

void TDivision::DividirArquivos()
{
    for (const TModelArquivo& arquivo : FContext.DM.Arquivos.listagemPor("N", "N")) {
        const TModelEstacao& estacao = arquivo.Estacao;
        // An archive without a folder has lost its station.
        if (!estacao.isPlataformaTorvaleHQBird() || estacao.DiretorioBKP.isEmpty())
            continue;
        FContext.LogAndNote(estacao, "Plataforma Torvale...");
        const auto divide = [&] {
            if (!FContext.GiveUpIfGone(arquivo))
                CheckAndDivide(arquivo);
        };
        const std::optional<QString> failure = FAttempts.FailureOf(arquivo.Codigo, arquivo.Nome, divide);

        if (!failure) {
            FReported.remove(arquivo.Codigo);
        } else if (!FReported.contains(arquivo.Codigo)) {
            FReported.insert(arquivo.Codigo);
            FContext.NoteError(estacao, *failure);
            FContext.EstacaoEnvioLog(estacao);
        }
    }
}

bool TDivision::ValidarArquivoZip(const TModelArquivo& arquivo) const
{
    const QString path = LocateFile(arquivo.Nome);
    try {
        T7zInArchive archive;
        archive.SetProgressHandler([this](qint64, qint64) { FContext.AbortIfStopping(); });
        archive.OpenArchiveFile(path);
        archive.TestArchive();
    } catch (const EArchiveDamaged& damage) {
        FContext.LogAndNote(arquivo.Estacao, CheckFailed + damage.Message());
        if (FContext.AgeOfFile(path) >= SettlingTime)
            GiveUp(arquivo);
        return false;
    } catch (const Exception& failure) {
        throw EArchiveError(CheckFailed + failure.Message(), std::current_exception());
    }
    FContext.LogAndNote(arquivo.Estacao, "Validou arquivo ZIP. Descompactado com sucesso.");
    return true;
}

void TDivision::GiveUp(const TModelArquivo& arquivo) const
{
    const QString md5 = TDigestReader(FContext, LocateFile(arquivo.Nome)).WholeMD5();
    RequireStored(FContext.DM.Arquivos.gravarMD5(arquivo.Codigo, md5) &&
                      FContext.DM.Arquivos.marcarCorrompido(arquivo.Codigo),
                  "the damage of " + arquivo.Nome);
    FContext.RunLogs.Add(arquivo.Estacao.Chave(), {.ErroValidacao = true});
    FContext.EstacaoEnvioLog(arquivo.Estacao);
}

void TDivision::CheckAndDivide(const TModelArquivo& arquivo) const
{
    const QString checkedVersion = VersionOfFile(LocateFile(arquivo.Nome));
    if (!ValidarArquivoZip(arquivo))
        return;

    const TModelEstacao& estacao = arquivo.Estacao;
    FContext.Note(estacao, "Divisao do arquivo");
    if (!QDir().mkpath(estacao.diretorioFragmento()))
        throw EStreamError("Verifique a permissão da pasta " + estacao.DiretorioBKP);
    MakeRoomForParts(arquivo);

    FContext.Log("Dividindo arquivo...");
    const QStringList files = DivideArquivo(arquivo.Nome, estacao.divisaoEmBytes(), estacao.diretorioFragmento());
    // Another program has written to it since the check, so the next tick begins again.
    if (VersionOfFile(LocateFile(arquivo.Nome)) != checkedVersion)
        return;
    // Rows of an interrupted split may name parts that this one does not have.
    RequireStored(FContext.DM.Partes.deletarPorArquivoFK(arquivo.Codigo) &&
                      FContext.DM.Partes.inserirAtualizar(arquivo.Codigo, files) &&
                      FContext.DM.Arquivos.marcarDividido(arquivo),
                  "the parts of " + arquivo.Nome);
}

void TDivision::MakeRoomForParts(const TModelArquivo& arquivo) const
{
    const TModelEstacao& estacao = arquivo.Estacao;
    for (const QString& name : FilesIn(estacao.diretorioFragmento(), "*"))
        if (ArchiveOfFragment(name) == BaseNameOf(arquivo.Nome))
            Delete(estacao.diretorioFragmento() + name);

    const qint64 needed = QFileInfo(LocateFile(arquivo.Nome)).size();
    const TDiskSpace disk = DiskSpace(estacao.diretorioFragmento());
    if (!KeepsReserve({disk.Free - needed, disk.Total}, estacao.ReservaHD))
        throw EStreamError(
            Format("No room to divide %s: its parts need %d bytes, %d are free, and %d%% of the disk must stay free",
                   ExtractFileName(arquivo.Nome), needed, disk.Free, estacao.ReservaHD));
}

void TDivision::DeleteOrphanedFragments() const
{
    QSet<QString> waiting;
    for (const TModelArquivo& arquivo : WaitingArchives())
        waiting.insert(BaseNameOf(arquivo.Nome));

    for (const TModelEstacao& estacao : FContext.DM.Estacoes.listagem()) {
        if (estacao.DiretorioBKP.isEmpty())
            continue;
        for (const QString& name : FilesIn(estacao.diretorioFragmento(), "*"))
            if (const QString base = ArchiveOfFragment(name); !base.isEmpty() && !waiting.contains(base))
                FContext.FailureOf([&] { Delete(estacao.diretorioFragmento() + name); });
    }
}

// In this order: the other thread only ever turns a divided archive back into an undivided one.
QList<TModelArquivo> TDivision::WaitingArchives() const
{
    const QList<TModelArquivo> divided = FContext.DM.Arquivos.listagemPor("N", "S");
    return divided + FContext.DM.Arquivos.listagemPor("N", "N");
}
