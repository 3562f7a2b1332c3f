#include "erp/services/corvane/Malote.h"

#include "platform/rtl/Format.h"

#include <QLocale>

namespace {

constexpr int LongestStoreName = 15;

enum class TKind { Money, Quantity };
using enum TKind;

/// One number of a record, and the column that it comes from.
template <class TRecord>
struct TFigure {
    QString Column;
    double TRecord::*Member;
    TKind Kind;
    const char* LogLabel = nullptr;
};

const TFigure<CaixaConsultaOnLine> CashFigures[] = {
    {"MCX_DIN", &CaixaConsultaOnLine::Dinheiro, Money, "Din: "},
    {"MCX_CHQ", &CaixaConsultaOnLine::Cheque, Money, "Chq: "},
    {"MCX_CRT", &CaixaConsultaOnLine::Cartao, Money, "Crt: "},
    {"MCX_CRD", &CaixaConsultaOnLine::Crediario, Money, "Crd: "},
    {"MCX_CRS", &CaixaConsultaOnLine::credShop, Money, "Crs: "},
    {"MCX_FLH", &CaixaConsultaOnLine::folha, Money, "Flh: "},
    {"MCX_BLT", &CaixaConsultaOnLine::boleto, Money, "Blt: "},
    {"MCX_DPT", &CaixaConsultaOnLine::deposito, Money, "Dpt: "},
    {"MCX_CDV", &CaixaConsultaOnLine::creditoDevolucao, Money, "Cdv: "},
    {"MCX_CRM", &CaixaConsultaOnLine::creditoManual, Money, "Crm: "},
    {"MCX_TCR", &CaixaConsultaOnLine::creditoTroco, Money, "Tcr: "},
    {"MCX_RCB", &CaixaConsultaOnLine::receber, Money, "Rcb: "},
};

const TFigure<VendaConsultaOnLine> SaleFigures[] = {
    {"QTDVENDA", &VendaConsultaOnLine::quantidadeVenda, Quantity},
    {"QTDVENDACONSIGNADO", &VendaConsultaOnLine::quantidadeVendaConsignado, Quantity},
    {"QTDDEVOLUCAO", &VendaConsultaOnLine::quantidadeDevolucao, Quantity},
    {"QTDDEVOLUCAOCONSIGNADO", &VendaConsultaOnLine::quantidadeDevolucaoConsignado, Quantity},
    {"QTDREMESSACONSIGNADO", &VendaConsultaOnLine::quantidadeRemessaConsignado, Quantity},
    {"VLRVENDA", &VendaConsultaOnLine::valorVenda, Money},
    {"VLRVENDACONSIGNADO", &VendaConsultaOnLine::valorVendaConsignado, Money},
    {"VLRDEVOLUCAO", &VendaConsultaOnLine::valorDevolucao, Money},
    {"VLRDEVOLUCAOCONSIGNADO", &VendaConsultaOnLine::valorDevolucaoConsignado, Money},
    {"VLRREMESSACONSIGNADO", &VendaConsultaOnLine::valorRemessaConsignado, Money},
    {"VLREMISSAOCONSIGNADO", &VendaConsultaOnLine::valorEmissaoConsignado, Money},
};

const TFigure<EstoqueConsultaOnline> StockFigures[] = {
    {"PRO_PRC", &EstoqueConsultaOnline::precoCusto, Money},
    {"PRO_VLR", &EstoqueConsultaOnline::precoVarejo, Money},
    {"PRO_VLA", &EstoqueConsultaOnline::precoAtacado, Money},
    {"PRO_VPV", &EstoqueConsultaOnline::precoPromocaoVarejo, Money},
    {"PRO_VPA", &EstoqueConsultaOnline::precoPromocaoAtacado, Money},
    {"PRO_QTD", &EstoqueConsultaOnline::estoque, Quantity},
    {"QTDCONSIGNADO", &EstoqueConsultaOnline::estoqueConsignado, Quantity},
};

const TFigure<ConsignadoConsultaOnline> ConsignmentFigures[] = {
    {"REMESSA_CONSIGNADA_TOTAL", &ConsignadoConsultaOnline::valorRemessa, Money},
    {"REMESSA_CONSIGNADA_QUANTIDADE", &ConsignadoConsultaOnline::quantidadeRemessa, Quantity},
    {"REMESSA_CONSIGNADA_PECAS", &ConsignadoConsultaOnline::pecasRemessa, Quantity},
    {"DEVOLUCAO_CONSIGNADA_TOTAL", &ConsignadoConsultaOnline::valorDevolucao, Money},
    {"DEVOLUCAO_CONSIGNADA_QUANTIDADE", &ConsignadoConsultaOnline::quantidadeDevolucao, Quantity},
    {"DEVOLUCAO_CONSIGNADA_PECAS", &ConsignadoConsultaOnline::pecasDevolucao, Quantity},
    {"VENDA_CONSIGNADA_TOTAL", &ConsignadoConsultaOnline::valorVenda, Money},
    {"VENDA_CONSIGNADA_QUANTIDADE", &ConsignadoConsultaOnline::quantidadeVenda, Quantity},
    {"VENDA_CONSIGNADA_PECAS", &ConsignadoConsultaOnline::pecasVenda, Quantity},
    {"VALOR_ABERTO", &ConsignadoConsultaOnline::valorInicial, Money},
    {"QUANTIDADE_ABERTO", &ConsignadoConsultaOnline::quantidadeInicial, Quantity},
};

/// In whole numbers and with one rounding: as a double, 10.03 / 2 lies below 5.015 and would give 5.01.
double DivideToCents(const TFirebirdField& amount, Currency rate)
{
    constexpr int decimals = 6; // of a quantity times a price
    const qint64 dividend = amount.AsScaled(decimals);
    return static_cast<double>(DivideHalfToEven(dividend, rate.Scaled())) / 100;
}

template <class TClassification>
TClassification Classification(const TFirebirdRow& row, const QString& code, const QString& name)
{
    // Some installations keep texts in these columns.
    return {row[code].AsString().toInt(), row[name].AsString()};
}

AzureProduto Product(const TFirebirdRow& row)
{
    return {.codigo = row["PRO_COD"].AsString().toInt(),
            .codigoComposto = row["PRO_CCP"].AsString(),
            .descricao = row["PRO_NOM"].AsString(),
            .modelo = row["PRO_MDL"].AsString(),
            .cor = Classification<AzureCor>(row, "PRO_COR", "COR_NOM"),
            .grupo = Classification<AzureGrupo>(row, "PRO_GRU", "GRU_NOM"),
            .marca = Classification<AzureMarca>(row, "PRO_MAR", "MAR_NOM"),
            .colecao = Classification<AzureColecao>(row, "PRO_CLO", "CLO_NOM")};
}

QString Day(const TFirebirdRow& row)
{
    return row["CXA_DTA"].AsDate().toString(Qt::ISODate);
}

int Period(const TFirebirdRow& row)
{
    return row["CXA_PER"].AsInteger();
}

/// One record for each row: what `start` makes of the row, and its figures.
template <class TRecord, size_t Count, class TStart>
QList<TRecord> Records(const TFirebirdRows& rows, const TFigure<TRecord> (&figures)[Count], Currency rate, TStart start)
{
    QList<TRecord> records;
    records.reserve(rows.GetRecordCount());
    for (const TFirebirdRow row : rows) {
        TRecord& record = records.emplace_back(start(row));
        for (const TFigure<TRecord>& figure : figures) {
            const TFirebirdField field = row[figure.Column];
            record.*figure.Member = figure.Kind == Money ? DivideToCents(field, rate) : field.AsFloat();
        }
    }
    return records;
}

QString StoreName(const TMovimentos& movimentos)
{
    for (const TFirebirdRows* rows : {&movimentos.Estoque, &movimentos.Venda, &movimentos.Caixa}) {
        if (!rows->IsEmpty())
            return rows->Row(0)["FIL_APE"].AsString().left(LongestStoreName);
    }
    return {};
}

QString RegisterText(const TOptionalText& day, int period)
{
    return Format("Cxa: %s per: %d", QDate::fromString(*day, Qt::ISODate).toString(u"dd/MM/yyyy"), period);
}

QStringList LogLines(const MaloteBusiness& malote)
{
    qsizetype movementNumber = malote.listaCaixa->size() + malote.listaGeralCaixa->size();
    QStringList lines(Format("%d movimentos para transmitir", movementNumber + malote.listaVenda->size()));
    for (const CaixaConsultaOnLine& caixa : *malote.listaCaixa) {
        lines << RegisterText(caixa.dataCaixaJson, caixa.Periodo);
        for (const auto& figure : CashFigures)
            lines << figure.LogLabel + FormatarValor(caixa.*figure.Member);
    }
    for (const VendaConsultaOnLine& venda : *malote.listaVenda) {
        lines << Format("Venda %.4d %s VlrVenda: %s", movementNumber++,
                        RegisterText(venda.dataCaixaJson, venda.periodo), FormatarValor(venda.valorVenda));
    }
    lines << Format("%d estoques para transmitir", malote.listaEstoque->size());
    for (const EstoqueConsultaOnline& estoque : *malote.listaEstoque)
        lines << "Produto " + *estoque.produto->codigoComposto + " -> Estoque " + FormatarValor(estoque.estoque);
    return lines;
}

} // namespace

MaloteBusiness MontarMalote(const TLoja& loja, const TMovimentos& movimentos, Currency cotacao, TLogTorvale& log)
{
    const auto cash = [](const TFirebirdRow& row) {
        return CaixaConsultaOnLine{.dataCaixaJson = Day(row), .Periodo = Period(row), .Erro = ""};
    };
    const auto sale = [](const TFirebirdRow& row) {
        return VendaConsultaOnLine{
            .dataCaixaJson = Day(row), .periodo = Period(row), .produto = AzureProduto{row["PRO_COD"].AsInteger()}};
    };
    const auto stock = [](const TFirebirdRow& row) { return EstoqueConsultaOnline{.produto = Product(row)}; };
    const auto consignment = [](const TFirebirdRow& row) {
        return ConsignadoConsultaOnline{.dataCaixaJson = Day(row), .periodo = Period(row)};
    };

    MaloteBusiness malote{.filial = AzureFilial{loja.Filial, loja.Contrato, StoreName(movimentos)},
                          .listaCaixa = Records(movimentos.Caixa, CashFigures, cotacao, cash),
                          .listaVenda = Records(movimentos.Venda, SaleFigures, cotacao, sale),
                          .listaEstoque = Records(movimentos.Estoque, StockFigures, cotacao, stock),
                          .listaProduto = QList<AzureProduto>(),
                          .listaGeralCaixa = Records(movimentos.Geral, CashFigures, cotacao, cash),
                          .listaConsignado = Records(movimentos.Consignado, ConsignmentFigures, cotacao, consignment),
                          .tipoExecucao = loja.Edicao == TEdicao::Lantix ? "Integral" : "Complementar"};
    malote.listaProduto->reserve(malote.listaEstoque->size());
    for (const EstoqueConsultaOnline& estoque : std::as_const(*malote.listaEstoque))
        *malote.listaProduto << *estoque.produto;
    log.RegistraTodas(LogLines(malote));
    return malote;
}

QString FormatarValor(double valor)
{
    static const QLocale grouping(QLocale::English);
    return grouping.toString(valor, 'f', 2);
}
