#include "erp/services/gaugeline/Titulo.h"

#include "erp/foundation/CodeList.h"
#include "erp/foundation/Lookup.h"
#include "erp/foundation/Textos.h"
#include "erp/foundation/json/JsonDTO.h"
#include "platform/rtl/Format.h"

namespace {

using enum TDepsEnumAcao;

/// REC_ORI of a receivable that replaces others.
constexpr int Reparcelamento = 12;

/// The end of both selects: they must find the same receivables.
QString Filter(const TDepsParametro& parametro)
{
    QString filter = "left join COLABORADOR CLI on CLI.COL_COD = REC_COL where REC_EMP = :EMP";
    if (!parametro.GetCliente().isEmpty())
        filter += " and CLI.COL_INF = " + AnyWidth("INF");
    if (parametro.Acao == TituloExclusao || parametro.Acao == TituloEstorno)
        filter += " and REC_COD = :REC";
    if (parametro.Acao == TituloPagamento && !parametro.TituloIN.isEmpty())
        filter += " and " + InCodes("REC_COD", parametro.TituloIN);
    return filter;
}

QString TipoPessoa(const TFirebirdField& tipo)
{
    return tipo.AsString() == "CNPJ" ? "J" : "F";
}

QString Observacao(const TFirebirdRow& row)
{
    QString text = row["REC_OB1"].AsString() + row["REC_OB2"].AsString();
    if (row["REC_ORI"].AsInteger() == Reparcelamento)
        text += "\rReparcelamento originado da baixa " + row["REC_INT"].AsString();
    if (const QString nota = row["REC_NTF"].AsString(); !nota.isEmpty())
        text += "\rNota Fiscal: " + nota;
    return text;
}

TDepsTituloDTO ReadTitulo(const TFirebirdRow& row, const QString& origem)
{
    const auto text = [&](const QString& column) { return row[column].AsString(); };
    TDepsTituloDTO item;
    item.codigo = text("REC_COD");
    item.documentoCliente = SomenteNumeros(text("CLI_INF"));
    item.nomeOrigem = origem;
    item.tipoCliente = TipoPessoa(row["CLI_TIP"]);
    item.movimentosGerais = {{"SALDO", text("SALDO_DTA"), item.codigo, row["REC_SLD"].AsCurrency()}};

    TDepsTituloDTO::TTitulo& titulo = item.titulo;
    titulo.dataEmissao = text("REC_DTE");
    titulo.dataVencimento = text("REC_DTV");
    titulo.dataVencimentoProrrogado = text("REC_DPR");
    titulo.documentoCedente = SomenteNumeros(text("EMP_INF"));
    titulo.documentoRepresentante = SomenteNumeros(text("REP_INF"));
    titulo.documentoTitulo = item.codigo;
    titulo.numeroBoleto = text("REC_NBC");
    titulo.observacao = Observacao(row);
    titulo.parcela = text("REC_PAR");
    titulo.tipoRepresentante = TipoPessoa(row["REP_TIP"]);
    titulo.valor = row["REC_VLR"].AsCurrency();
    return item;
}

void AddPayment(TDepsTituloDTO& item, const TFirebirdRow& row, TDepsEnumAcao acao)
{
    TDepsTituloDTO::TBaixa baixa{"PAGAMENTO", row["BRE_DTB"].AsString(), item.codigo + '-' + row["PRE_BRE"].AsString(),
                                 row["PRE_VLP"].AsCurrency() + row["PRE_ADT"].AsCurrency() +
                                     row["PRE_DVL"].AsCurrency()};
    if (acao == TituloEstorno) {
        baixa.codigoTipoBaixa = "ESTORNO";
        item.movimentosGerais.first().valor += std::exchange(baixa.valor, {});
        item.parametrizacoesCategorias << TDepsTag{"PAGO", "S"} << TDepsTag{"ATIVO"};
    } else if (acao == TituloPagamento && row["PRE_REP"].AsInteger() > 0) {
        item.parametrizacoesCategorias << TDepsTag{"REPARCELADO"};
    }
    if (!item.movimentosBaixas)
        item.movimentosBaixas.emplace();
    item.movimentosBaixas->append(baixa);
}

void AddStateTags(QList<TDepsTag>& tags, const TFirebirdRow& row, TDepsEnumAcao acao)
{
    tags << TDepsTag{row["REC_NTF"].AsString().isEmpty() ? "DOC" : "NF"};
    if (acao == TituloPagamento && row["REC_SLD"].AsCurrency() != Currency())
        tags << TDepsTag{"ATIVO"};
    else if (acao == TituloPagamento)
        tags << TDepsTag{"PAGO"} << TDepsTag{"ATIVO", "S"};
    if (row["REC_LZT"].AsInteger() > 0)
        tags << TDepsTag{row["REC_LZT"].AsString()};
    if (const QString forma = row["REC_FPA"].AsString(); !forma.isEmpty())
        tags << TDepsTag{row["FPA_SIG"].AsString() + forma};
    if (acao == TituloExclusao)
        tags << TDepsTag{"CANCELADO"};
}

} // namespace

TDAOTitulo::TRows TDAOTitulo::Select(TFirebirdConnection& erp, const TDepsParametro& parametro)
{
    const TFirebirdParams params{{"EMP", parametro.Empresa},
                                 {"INF", LookupText(parametro.GetCliente())},
                                 {"REC", parametro.CodigoReceber},
                                 {"BRE", parametro.CodigoBaixa}};
    const QString filter = Filter(parametro);
    TRows rows;
    rows.Bills = erp.Open(
        "select REC_COD, REC_INT, REC_ORI, CLI.COL_TIP as CLI_TIP, CLI.COL_INF as CLI_INF, REP.COL_TIP as REP_TIP, "
        "REP.COL_INF as REP_INF, cast(REC_DTE as date) as REC_DTE, cast(REC_DTV as date) as REC_DTV, "
        "cast(coalesce(REC_DPR, REC_DTV) as date) as REC_DPR, cast(coalesce(REC_DTP, REC_DTE) as date) as SALDO_DTA, "
        "REC_NTF, REC_PAR, REC_VLR, REC_OB1, REC_OB2, REC_NBC, EMP_INF, REC_SLD, REC_LZT, REC_FPA, FPA_SIG "
        "from RECEBER inner join EMPRESA on EMP_COD = REC_EMP left join COLABORADOR REP on REP.COL_COD = REC_REP "
        "left join FORMAPAGTO on FPA_COD = REC_FPA " +
            filter + " order by REC_COD",
        params);
    rows.Payments =
        erp.Open("select PRE_REC, cast(BRE_DTB as date) as BRE_DTB, PRE_VLP, PRE_ADT, PRE_DVL, PRE_BRE, PRE_REP "
                 "from RECEBER inner join RECEBERPAGTO on PRE_EMP = REC_EMP and PRE_REC = REC_COD "
                 "left join RECEBERBAIXA on BRE_EMP = PRE_EMP and BRE_COD = PRE_BRE " +
                     filter + (parametro.Acao == TituloEstorno ? " and PRE_BRE = :BRE" : "") + " order by PRE_BRE",
                 params);
    return rows;
}

QList<TDepsTituloDTO> TDAOTitulo::Buscar(TFirebirdConnection& erp, const TDepsParametro& parametro)
{
    const auto [bills, payments] = Select(erp, parametro);
    const QHash<qint64, QList<TFirebirdRow>> paymentsOf = RowsByCode(payments, "PRE_REC");

    QList<TDepsTituloDTO> titulos;
    for (const TFirebirdRow bill : bills) {
        TDepsTituloDTO& item = titulos.emplace_back(ReadTitulo(bill, parametro.Origem));
        for (const TFirebirdRow& payment : paymentsOf.value(bill["REC_COD"].AsInt64()))
            AddPayment(item, payment, parametro.Acao);
        AddStateTags(item.parametrizacoesCategorias, bill, parametro.Acao);
    }
    return titulos;
}

TDepsResultado TEndpointTitulo::Integracao(TFirebirdConnection& erp, const TDepsParametro& parametro)
{
    if (parametro.Acao != TituloPagamento && parametro.Acao != TituloEstorno && parametro.Acao != TituloExclusao)
        throw Exception("Ação para integrar os títulos não foi definida.");
    if (parametro.Acao == TituloEstorno && (parametro.CodigoReceber <= 0 || parametro.CodigoBaixa <= 0))
        throw Exception("Informar código da baixa e do receber para a ação de estorno.");

    const QByteArray json = AsJson(TDAOTitulo::Buscar(erp, parametro));
    FClient.KeepMessage(json);
    const THttpResponse answer = FClient.DoRequestTorvale("POST", parametro.URL + "/api/integracao/titulos", json);
    if (TUtilEndpoint::IsAccepted(answer))
        return {true, "Integração de títulos efetuada com sucesso!"};
    FClient.KeepRefusal(answer);
    return {false, Format("Erro ao integrar títulos! \r%s\r%s", StatusLine(answer), QString::fromUtf8(answer.Body))};
}
