#include "erp/services/vaultkeep/FinishedArchives.h"

#include "erp/services/vaultkeep/FileContent.h"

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
        } else if (arquivo.Estacao.Plataforma == estacao.Plataforma && !seen.Reported.contains(arquivo.Codigo)) {
            seen.Reported << arquivo.Codigo;
            FContext.ReportError(estacao, path + " has changed since it was sent. It is neither sent again nor "
                                                 "deleted: each archive needs a name of its own");
        }
    }
    return unchanged && seen.Version == VersionOfFile(path);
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
