#include "erp/services/gaugeline/Gaugeline.h"

#include "erp/services/gaugeline/Pessoa.h"
#include "erp/services/gaugeline/Titulo.h"
#include "platform/rtl/Format.h"

#include <set>

using namespace std::chrono_literals;

namespace {

using enum TDepsEnumAcao;

constexpr qint64 BatchSize = 500;
constexpr auto LongestWaitForPersons = 1h;

/// Each code once. The list always holds 0, so that it never selects everything.
QList<qint64> CodesOf(const QList<TFirebirdRow>& batch, const QString& column)
{
    std::set<qint64> codes{0};
    for (const TFirebirdRow& row : batch)
        codes.insert(row[column].AsInt64());
    return {codes.begin(), codes.end()};
}

/// The highest counter of which no row is left from `next` on. The rows are in the order of their counters.
std::optional<qint64> LastWholeCounter(const TFirebirdRows& rows, qint64 next)
{
    const auto counter = [&](qint64 index) { return rows.Row(index)["COUNTER"].AsInt64(); };
    qint64 last = next - 1;
    while (next < rows.GetRecordCount() && last >= 0 && counter(last) == counter(next))
        --last;
    return last >= 0 ? std::optional(counter(last)) : std::nullopt;
}

} // namespace

struct TDepsRun::TFeed {
    QString Table;
    /// Of its columns.
    QString Prefix;
    QString Mark;
    QString StartLine;
    QString IdleLine;
    bool (TDepsRun::*Send)(const QList<TFirebirdRow>&);
};

TDepsRun::TDepsRun(const TServiceThread& thread, TFirebirdConnection& erp, const QString& contrato,
                   std::chrono::seconds patience, TDepsEspera& espera)
    : FThread(thread), FErp(erp), FPatience(patience), FEspera(espera),
      FClient(thread.GetFrame().GetSettings().GetHome(), thread.GetFrame().GetLog()), FParametro{.Contrato = contrato,
                                                                                                 .Empresa = 0}
{}

void TDepsRun::Run()
{
    const TFeed receber = {"RECEBER",
                           "REC",
                           "EMP_UATD",
                           "Inicio transmissão do contas a receber!",
                           "Não há contas a receber para transmitir!",
                           &TDepsRun::SendReceber};
    const TFeed pedidos = {"PEDIDO",
                           "PED",
                           "EMP_UAPD",
                           "Inicio transmissão dos pedidos!",
                           "Não há pedidos para transmitir!",
                           &TDepsRun::SendPedidos};
    const TFirebirdRows marks = ReadEmpresa();
    if (marks.IsEmpty()) {
        FThread.Log(receber.IdleLine);
        FThread.Log(pedidos.IdleLine);
        return;
    }
    // Only now: were it forgotten after each batch, one that is never taken could hold up the rest for ever.
    if (SendChanges(receber, marks.Row(0)[receber.Mark].AsInt64()))
        FEspera.reset();
    SendChanges(pedidos, marks.Row(0)[pedidos.Mark].AsInt64());
}

TFirebirdRows TDepsRun::ReadEmpresa()
{
    TFirebirdRows rows = FErp.Open(
        "select first 1 EMP_COD, EMP_UATD, EMP_UAPD, EMP_URLD, EMP_ORID from EMPRESA where EMP_URLD is not null");
    for (const TFirebirdRow row : rows) {
        FParametro.Empresa = row["EMP_COD"].AsInteger();
        FParametro.URL = row["EMP_URLD"].AsString();
        FParametro.Origem = row["EMP_ORID"].AsString();
        FThread.Log(Format("Empresa --> %d URL --> %s Origem --> %s Ult.Receber --> %d Ult.Pedido --> %d",
                           FParametro.Empresa, FParametro.URL, FParametro.Origem, row["EMP_UATD"].AsInt64(),
                           row["EMP_UAPD"].AsInt64()));
    }
    return rows;
}

bool TDepsRun::SendChanges(const TFeed& feed, qint64 mark)
{
    if (FThread.Stopping())
        return false;
    const QString changed = Format("from %s where %1:s_EMP = :EMP and %1:s_UAD > :MARK", feed.Table, feed.Prefix);
    const TChanges<TFirebirdRows> changes =
        ReadChanges(FErp, Format("select max(%s_UAD) %s", feed.Prefix, changed),
                    Format("select %0:s_COD as COD, %0:s_COL as COL, %0:s_REP as REP, %0:s_UAD as COUNTER %1:s "
                           "and %0:s_UAD <= :UPTO order by %0:s_UAD",
                           feed.Prefix, changed),
                    {{"EMP", FParametro.Empresa}, {"MARK", mark}}, FPatience);
    const TFirebirdRows& rows = changes.Rows;
    if (rows.IsEmpty()) {
        FThread.Log(feed.IdleLine);
        return true;
    }
    FThread.Log(feed.StartLine);
    if (!changes.Complete)
        FThread.Log("Há uma transação aberta no banco: os dados serão enviados de novo.");

    for (qint64 next = 0; next < rows.GetRecordCount() && !FThread.Stopping();) {
        QList<TFirebirdRow> batch;
        while (next < rows.GetRecordCount() && batch.size() < BatchSize)
            batch << rows.Row(next++);
        if (!(this->*feed.Send)(batch))
            return false;
        if (const std::optional<qint64> counter = LastWholeCounter(rows, next); counter && changes.Complete)
            FErp.ExecSQL(
                Format("update EMPRESA set %0:s = :MARK where EMP_COD = :EMP and coalesce(%0:s, 0) < :MARK", feed.Mark),
                {{"EMP", FParametro.Empresa}, {"MARK", *counter}});
    }
    return !FThread.Stopping();
}

bool TDepsRun::SendReceber(const QList<TFirebirdRow>& batch)
{
    FParametro.TituloIN = CodesOf(batch, "COD");
    FParametro.ClienteIN = CodesOf(batch, "COL");
    FParametro.RepresentanteIN = CodesOf(batch, "REP");
    // Persons that are refused hold nothing back: the service may know them already.
    for (const TDepsEnumAcao pessoas : {PessoaCliente, PessoaRepresentante})
        if (Send(pessoas).Passageiro && WaitForPersons())
            return false;
    return Send(TituloPagamento).Aceito;
}

bool TDepsRun::WaitForPersons()
{
    const auto now = std::chrono::steady_clock::now();
    FEspera = FEspera.value_or(now);
    const bool waits = now - *FEspera < LongestWaitForPersons;
    FThread.Log(waits ? "Os títulos aguardam, pois o serviço não pôde receber os cadastros."
                      : "Os títulos vão sem os cadastros, que o serviço não pôde receber por uma hora.");
    return waits;
}

bool TDepsRun::SendPedidos(const QList<TFirebirdRow>& batch)
{
    FParametro.PedidoIN = CodesOf(batch, "COD");
    FParametro.ClienteIN = CodesOf(batch, "COL");
    return Send(PessoaCliente).Aceito;
}

TDepsResultado TDepsRun::Send(TDepsEnumAcao acao)
{
    FParametro.Acao = acao;
    TDepsResultado result = acao == TituloPagamento ? TEndpointTitulo(FClient).Integracao(FErp, FParametro)
                                                    : TEndpointPessoa(FClient).Integracao(FErp, FParametro);
    FThread.GetFrame().GetLog().RegistraLonga(result.Texto);
    return result;
}

void GaugelineTimer(const TServiceThread& thread, TDepsEsperas& esperas, std::chrono::seconds patience)
{
    const auto serves = [&](const TModelEstacao& estacao) {
        const bool served = estacao.isTorvaleDEPS() && estacao.Filial == 1;
        if (served)
            thread.Log("Lantix Localizado ");
        return served;
    };
    const auto work = [&](const TModelEstacao& estacao, TFirebirdConnection& erp) {
        TDepsRun(thread, erp, estacao.Contrato, patience, esperas[estacao.Chave()]).Run();
    };
    thread.WalkStations({.StartLines = {"podeExecutar(Gaugeline)"}, .Serves = serves, .Work = work});
}

void SetUpGaugeline(TServiceThread& thread)
{
    thread.AddTimer("GAUGELINE", [&thread, esperas = TDepsEsperas()]() mutable { GaugelineTimer(thread, esperas); });
}
