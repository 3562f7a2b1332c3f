#include "erp/foundation/config/Arquivo.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Text.h"

#include <QSet>

namespace {

const QString DeleteParts = "DELETE FROM ARQUIVO_PARTES WHERE ARQUIVO = :ARQUIVO";
const QString DeletePartsOfArchivesWhere =
    "DELETE FROM ARQUIVO_PARTES WHERE ARQUIVO IN (SELECT CODIGO FROM ARQUIVO WHERE %1)";
const QString CountByName = "SELECT count(*) FROM ARQUIVO WHERE NOME = :NOME and PLATAFORMA = :PLATAFORMA";

} // namespace

QString NomeArmazenado(const QString& path)
{
    return ExtractFilePath(path) + UpperCase(ExtractFileName(path));
}

int TControllerArquivo::totalArquivoPor(const QString& nome, int plataforma) const
{
    return FDatabase.Value(CountByName, {{"NOME", NomeArmazenado(nome)}, {"PLATAFORMA", plataforma}}).toInt();
}

bool TControllerArquivo::inserirAtualizar(const TModelArquivo& arquivo) const
{
    return FDatabase.Write(
        "INSERT INTO ARQUIVO (NOME,FILIAL,PLATAFORMA,CONTRATO) VALUES (:NOME,:FILIAL,:PLATAFORMA,:CONTRATO)",
        arquivo.Estacao.Chave().Params() + TSqlParams{{"NOME", NomeArmazenado(arquivo.Nome)}});
}

QList<TModelArquivo> TControllerArquivo::listagemPor(const QString& status, const QString& divisao) const
{
    return List("SINCRONIZADO = :STATUS and DIVIDIDO = :DIVISAO", {{"STATUS", status}, {"DIVISAO", divisao}});
}

QList<TModelArquivo> TControllerArquivo::listagemPor(const QString& status, const QString& divisao,
                                                     const QString& contrato, int filial) const
{
    return List("SINCRONIZADO = :STATUS and DIVIDIDO = :DIVISAO and CONTRATO = :CONTRATO and FILIAL = :FILIAL",
                {{"STATUS", status}, {"DIVISAO", divisao}, {"CONTRATO", contrato}, {"FILIAL", filial}});
}

QList<TModelArquivo> TControllerArquivo::listagemPor(const QString& status, int plataforma) const
{
    return List("SINCRONIZADO = :STATUS and PLATAFORMA = :PLATAFORMA",
                {{"STATUS", status}, {"PLATAFORMA", plataforma}});
}

QList<TModelArquivo> TControllerArquivo::listagemEncerrados(const QString& nome) const
{
    return List("NOME = :NOME and SINCRONIZADO <> 'N'", {{"NOME", NomeArmazenado(nome)}});
}

QList<TModelArquivo> TControllerArquivo::List(const QString& condition, const TSqlParams& params) const
{
    const auto read = [this](const QSqlRecord& row) {
        return TModelArquivo{.Codigo = row.value("CODIGO").toInt(),
                             .Estacao = TControllerEstacao(FDatabase).preencherEstacao(row),
                             .Nome = row.value("NOME").toString(),
                             .Sincronizado = row.value("SINCRONIZADO").toString() == "S",
                             .Dividido = row.value("DIVIDIDO").toString() == "S",
                             .MD5 = row.value("MD5").toString()};
    };
    return FDatabase.List("SELECT * FROM ARQUIVO LEFT JOIN ESTACAO USING (CONTRATO, FILIAL, PLATAFORMA) WHERE " +
                              condition + " ORDER BY CODIGO",
                          params, read);
}

bool TControllerArquivo::gravarMD5(int codigo, const QString& md5) const
{
    return FDatabase.Write("UPDATE ARQUIVO SET MD5 = :MD5 WHERE CODIGO = :CODIGO", {{"MD5", md5}, {"CODIGO", codigo}});
}

bool TControllerArquivo::marcarSincronizado(const TModelArquivo& arquivo) const
{
    return FDatabase.Write([&] {
        FDatabase.Run("UPDATE ARQUIVO SET SINCRONIZADO = 'S', MD5 = :MD5 WHERE CODIGO = :CODIGO",
                      {{"MD5", arquivo.MD5}, {"CODIGO", arquivo.Codigo}});
        FDatabase.Run(DeleteParts, {{"ARQUIVO", arquivo.Codigo}});
    });
}

bool TControllerArquivo::marcarDividido(const TModelArquivo& arquivo) const
{
    return FDatabase.Write("UPDATE ARQUIVO SET DIVIDIDO = 'S' WHERE CODIGO = :CODIGO", {{"CODIGO", arquivo.Codigo}});
}

bool TControllerArquivo::desfazerDivisao(const TModelArquivo& arquivo) const
{
    return FDatabase.Write([&] {
        FDatabase.Run("UPDATE ARQUIVO SET DIVIDIDO = 'N' WHERE CODIGO = :CODIGO and SINCRONIZADO = 'N'",
                      {{"CODIGO", arquivo.Codigo}});
        FDatabase.Run(DeleteParts, {{"ARQUIVO", arquivo.Codigo}});
    });
}

bool TControllerArquivo::marcarCorrompido(int codigo) const
{
    return FDatabase.Write("UPDATE ARQUIVO SET DIVIDIDO = 'C', SINCRONIZADO = 'C' WHERE CODIGO = :CODIGO",
                           {{"CODIGO", codigo}});
}

bool TControllerArquivo::verificarSincronizado(const QString& nome, int plataforma) const
{
    const TSqlParams params = {{"NOME", NomeArmazenado(nome)}, {"PLATAFORMA", plataforma}};
    return FDatabase.Value(CountByName + " and SINCRONIZADO <> 'N'", params).toInt() == 1;
}

bool TControllerArquivo::deletarPorCodigo(int codigo) const
{
    return FDatabase.Write([&] {
        FDatabase.Run(DeleteParts, {{"ARQUIVO", codigo}});
        FDatabase.Run("DELETE FROM ARQUIVO WHERE CODIGO = :CODIGO", {{"CODIGO", codigo}});
    });
}

bool TControllerArquivo::excluir(const TChaveEstacao& estacao) const
{
    return FDatabase.Write([&] {
        FDatabase.Run(DeletePartsOfArchivesWhere.arg(TChaveEstacao::Condition), estacao.Params());
        FDatabase.Run("DELETE FROM ARQUIVO WHERE " + TChaveEstacao::Condition, estacao.Params());
    });
}

bool TControllerArquivo::inativarArquivos(const TChaveEstacao& estacao) const
{
    return FDatabase.Write([&] {
        FDatabase.Run("UPDATE ARQUIVO SET DIVIDIDO = 'I', SINCRONIZADO = 'I' WHERE SINCRONIZADO = 'N' and " +
                          TChaveEstacao::Condition,
                      estacao.Params());
        FDatabase.Run(DeletePartsOfArchivesWhere.arg("SINCRONIZADO = 'I'"));
    });
}

bool TControllerArquivoParte::inserirAtualizar(int arquivoFK, const QStringList& nomes) const
{
    return FDatabase.Write([&] {
        // The table has no index, so asking it for each part would take quadratic time.
        QSet<QString> known;
        for (const QSqlRecord& row :
             FDatabase.Run("SELECT NOME FROM ARQUIVO_PARTES WHERE ARQUIVO = :ARQUIVO", {{"ARQUIVO", arquivoFK}}))
            known << row.value(0).toString();
        for (const QString& nome : nomes) {
            const QString stored = NomeArmazenado(nome);
            if (known.contains(stored))
                continue;
            known << stored;
            FDatabase.Run("INSERT INTO ARQUIVO_PARTES (ARQUIVO,NOME) VALUES (:ARQUIVO,:NOME)",
                          {{"ARQUIVO", arquivoFK}, {"NOME", stored}});
        }
    });
}

QList<TModelArquivoParte> TControllerArquivoParte::listagemPorArquivoFK(int arquivoFK) const
{
    const auto read = [&](const QSqlRecord& row) {
        return TModelArquivoParte{row.value("CODIGO").toInt(), arquivoFK, row.value("NOME").toString()};
    };
    return FDatabase.List("SELECT CODIGO,NOME FROM ARQUIVO_PARTES WHERE ARQUIVO = :ARQUIVO ORDER BY CODIGO LIMIT 999",
                          {{"ARQUIVO", arquivoFK}}, read);
}

bool TControllerArquivoParte::deletarPorArquivoFK(int arquivoFK) const
{
    return FDatabase.Write(DeleteParts, {{"ARQUIVO", arquivoFK}});
}

bool TControllerArquivoParte::deletarPorCodigo(const TModelArquivoParte& parte) const
{
    return FDatabase.Write("DELETE FROM ARQUIVO_PARTES WHERE CODIGO = :CODIGO", {{"CODIGO", parte.Codigo}});
}

bool TControllerArquivoParte::deletarPorDescricao(const QString& nome) const
{
    return FDatabase.Write("DELETE FROM ARQUIVO_PARTES WHERE NOME = :NOME", {{"NOME", NomeArmazenado(nome)}});
}
