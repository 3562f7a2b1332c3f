#include "erp/foundation/config/Servico.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

const QString InactivateAll = "UPDATE SERVICO SET SITUACAO = 'I'";

TModelServico ReadServico(const QSqlRecord& row)
{
    return {.Codigo = row.value("CODIGO").toInt(),
            .Descricao = row.value("SISTEMA").toString(),
            .Executar = row.value("EXECUTAR").toString(),
            .Atualizar = row.value("ATUALIZAR").toString(),
            .Monitorar = row.value("MONITORAR").toString(),
            .Servico = row.value("SERVICO").toString(),
            .Versao = row.value("VERSAO").toInt()};
}

} // namespace

QString TModelServico::DescricaoDownload() const
{
    return LowerCase(Descricao).replace(' ', '_');
}

QString TModelServico::DescricaoProcesso() const
{
    return Is(TEnumSistema::TorvaleRepresentante) ? QString("Tomcat8.exe") : LowerCase(Descricao).remove(' ') + ".exe";
}

QString TModelServico::DescricaoServico() const
{
    return Is(TEnumSistema::TorvaleRepresentante) ? QString("Tomcat8") : "Torvale" + LowerCase(Descricao).remove(' ');
}

QString TModelServico::DescricaoLog(const QString& diretorio) const
{
    if (!Is(TEnumSistema::TorvaleRepresentante))
        return diretorio + EnumSistemaToLog(StringToEnumSistema(Descricao));
    // Tomcat is installed beside our own folder: /var/lib/tomcat10 next to /var/lib/torvale.
    const QString parent = diretorio.first(std::max<qsizetype>(LowerCase(diretorio).indexOf("torvale"), 0));
    return parent + "tomcat10/torvalesistemas/logs/torvale-representante.txt";
}

QString TModelServico::DescricaoInstalar(int versaoAzure) const
{
    return DescricaoDownload() + "_linux_v" + VersaoToString(versaoAzure) + ".deb";
}

QString TModelServico::ToString() const
{
    return Format("%d - %s - %d", Codigo, Descricao, Versao);
}

QString NomeServico(TEnumSistema sistema)
{
    return TModelServico{.Descricao = EnumSistemaToString(sistema)}.DescricaoServico();
}

bool TControllerServico::podeExecutar(TEnumSistema sistema) const
{
    return ColumnOf(sistema, "EXECUTAR").toString() == "S";
}

int TControllerServico::buscarVersao(TEnumSistema sistema) const
{
    return ColumnOf(sistema, "VERSAO").toInt();
}

QVariant TControllerServico::ColumnOf(TEnumSistema sistema, const QString& column) const
{
    return FDatabase.Value("SELECT " + column + " FROM SERVICO WHERE SISTEMA = :SISTEMA",
                           {{"SISTEMA", EnumSistemaToString(sistema)}});
}

QList<TModelServico> TControllerServico::listagemMonitor() const
{
    return FDatabase.List("SELECT * FROM SERVICO WHERE MONITORAR = 'S' ORDER BY CODIGO", {}, ReadServico);
}

QList<TModelServico> TControllerServico::listagemVezovuvo() const
{
    return FDatabase.List("SELECT * FROM SERVICO ORDER BY CODIGO", {}, ReadServico);
}

QList<TModelServico> TControllerServico::listagemAtivos() const
{
    return FDatabase.List("SELECT * FROM SERVICO WHERE SITUACAO = 'A' ORDER BY CODIGO", {}, ReadServico);
}

bool TControllerServico::ControlarServico(const TModelServico& servico) const
{
    return FDatabase.Write("UPDATE SERVICO SET EXECUTAR = :EXECUTAR, ATUALIZAR = :ATUALIZAR, MONITORAR = :MONITORAR "
                           "WHERE SISTEMA = :SISTEMA",
                           {{"EXECUTAR", servico.Executar},
                            {"ATUALIZAR", servico.Atualizar},
                            {"MONITORAR", servico.Monitorar},
                            {"SISTEMA", servico.Descricao}});
}

bool TControllerServico::efetuarMonitoramento(const TModelServico& servico) const
{
    return FDatabase.Write("UPDATE SERVICO SET MONITORAR = :MONITORAR WHERE SISTEMA = :SISTEMA",
                           {{"MONITORAR", servico.Monitorar}, {"SISTEMA", servico.Descricao}});
}

bool TControllerServico::marcarAtualizacao(const TModelServico& servico) const
{
    return FDatabase.Write("UPDATE SERVICO SET ATUALIZAR = :ATUALIZAR WHERE SISTEMA = :SISTEMA",
                           {{"ATUALIZAR", servico.Atualizar}, {"SISTEMA", servico.Descricao}});
}

bool TControllerServico::atualizarVersaoServico(TEnumSistema sistema, const QString& versao) const
{
    return FDatabase.Write("UPDATE SERVICO SET VERSAO = :VERSAO WHERE SISTEMA = :SISTEMA",
                           {{"VERSAO", VersaoToInt(versao)}, {"SISTEMA", EnumSistemaToString(sistema)}});
}

bool TControllerServico::inativarTodos() const
{
    return FDatabase.Write(InactivateAll);
}

bool TControllerServico::buscarVezovuvoAzure(IListagemSistemas& webService) const
{
    const QList<IListagemSistemas::TEntry> entries = webService.ListarSistemas();
    return FDatabase.Write([&] {
        FDatabase.Run(InactivateAll);
        for (const IListagemSistemas::TEntry& entry : entries)
            inserirAtualizarSistemaAzure(entry);
    });
}

void TControllerServico::inserirAtualizarSistemaAzure(const IListagemSistemas::TEntry& entry) const
{
    // The name decides which program is started and which package is installed, so only ours will do.
    const std::optional<TEnumSistema> sistema = TryStringToEnumSistema(entry.Descricao);
    if (!sistema)
        return FDatabase.ReportError("Sistema desconhecido ignorado: " + entry.Descricao);
    FDatabase.Run("INSERT INTO SERVICO (CODIGO,SISTEMA,SERVICO,EXECUTAR) VALUES (:CODIGO,:SISTEMA,:SERVICO,'N') "
                  "ON CONFLICT (CODIGO) DO UPDATE SET SISTEMA = excluded.SISTEMA, SERVICO = excluded.SERVICO, "
                  "SITUACAO = 'A'",
                  {{"CODIGO", entry.Codigo},
                   {"SISTEMA", EnumSistemaToString(*sistema)},
                   {"SERVICO", QString(entry.Servico ? "S" : "N")}});
}
