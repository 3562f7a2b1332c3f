#include "erp/services/vaultkeep/FinishedArchives.h"

#include "erp/foundation/Paths.h"
#include "erp/services/vaultkeep/FileContent.h"
#include "platform/rtl/Format.h"

#include <QDir>

bool TFinishedArchives::IsUnchanged(const TModelEstacao& estacao, const QString& path)
{
    TSeen& seen = Look(path);
    bool unchanged = true;
    for (const TModelArquivo& arquivo : FContext.DM.Arquivos.listagemEncerrados(path)) {
        if (arquivo.MD5.isEmpty()) {
            RequireStored(FContext.DM.Arquivos.gravarMD5(arquivo.Codigo, seen.MD5), "the MD5 of " + path);
            continue;
        }
        if (arquivo.MD5 == seen.MD5)
            continue;

        unchanged = false;
        if (!arquivo.Sincronizado) {
            RequireStored(FContext.DM.Arquivos.deletarPorCodigo(arquivo.Codigo), "the replacement of " + path);
        } else if (arquivo.Estacao.Plataforma == estacao.Plataforma) {
            ReportOnce(estacao, seen, arquivo,
                       path + " has changed since it was sent. It is neither sent again nor deleted: each archive "
                              "needs a name of its own");
        }
    }
    return unchanged && seen.Version == VersionOfFile(path);
}

bool TFinishedArchives::IsReplacedOutside(const QString& path)
{
    for (const TModelArquivo& arquivo : FContext.DM.Arquivos.listagemEncerrados(path)) {
        const TModelEstacao& estacao = arquivo.Estacao;
        if (!arquivo.Sincronizado || estacao.isPlataformaTorvaleHQBird() || estacao.DiretorioNVM.isEmpty())
            continue;
        const QFileInfo copy(JoinPath(estacao.DiretorioNVM, ExtractFileName(arquivo.Nome)));
        // Whoever looks after that folder may have deleted the copy there too. An empty one may just not be mounted.
        if (IsGone(copy.filePath()) && !copy.dir().isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
            continue;
        if (copy.size() == QFileInfo(path).size() && Look(copy.filePath()).MD5 == arquivo.MD5)
            continue;
        if (copy.exists())
            ReportOnce(estacao, Look(path), arquivo,
                       Format("%s não será excluído: %s é de outro backup. Cada estação precisa de um diretório de "
                              "terceiros próprio. Antes de gravar o novo com F8, copie para ele todos os arquivos ZIP "
                              "do diretório de backup da estação",
                              path, copy.filePath()));
        return true;
    }
    return false;
}

TFinishedArchives::TSeen& TFinishedArchives::Look(const QString& path)
{
    TSeen& seen = FSeen[path];
    if (const QString version = VersionOfFile(path); version != seen.Version) {
        const QString md5 = TDigestReader(FContext, path).WholeMD5();
        seen = {version, md5, md5 == seen.MD5 ? seen.Reported : QList<int>()};
    }
    return seen;
}

void TFinishedArchives::ReportOnce(const TModelEstacao& estacao, TSeen& seen, const TModelArquivo& arquivo,
                                   const QString& message)
{
    if (seen.Reported.contains(arquivo.Codigo))
        return;
    seen.Reported << arquivo.Codigo;
    FContext.ReportError(estacao, message);
}
