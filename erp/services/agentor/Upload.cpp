#include "erp/services/agentor/Upload.h"

#include "erp/foundation/Lookup.h"
#include "erp/services/agentor/ClienteRepresentante.h"

namespace {

constexpr int Empresa = 1;
constexpr int Usuario = 1;

/// The lines of each product, in the order in which the products first appear.
QList<QList<TUploadItem>> ByProduct(const QList<TUploadItem>& itens)
{
    QList<QList<TUploadItem>> products;
    QHash<int, qsizetype> places;
    for (const TUploadItem& item : itens) {
        if (!places.contains(item.Produto)) {
            places.insert(item.Produto, products.size());
            products.emplace_back();
        }
        products[places[item.Produto]] << item;
    }
    return products;
}

/// The price of a size that is in several lines is their mean, weighted by quantity.
void FillSize(TPedidoItens& item, int position, const QList<TUploadItem>& lines)
{
    qint64 pieces = 0;
    qint64 pricedPieces = 0;
    Currency amount;
    for (const TUploadItem& line : lines) {
        const int quantity = line.Qtde[size_t(position - 1)];
        pieces += quantity;
        if (quantity > 0) {
            pricedPieces += quantity;
            amount += line.ValorUnitario * Currency::FromInteger(quantity);
        }
    }
    if (!std::in_range<int>(pieces))
        throw EConvertError("A quantidade de " + SizeColumn("PEI_Q", position) + " é grande demais.");
    item.Qtde[position] = int(pieces);
    item.Valor[position] = pricedPieces > 0 ? amount / Currency::FromInteger(pricedPieces) : Currency();
}

} // namespace

TPedidoUpload::TPedidoUpload(TFirebirdConnection& erp, const QByteArray& json)
    : FErp(erp), FEstoqueEcommerce(
                     !erp.Open("select 1 from REPRESENTANTEPROPRIEDADE where RPP_COD = 1 and RPP_ECO = 'S'").IsEmpty()),
      FMessage(erp, json)
{}

TPedidoImportado TPedidoUpload::Importar(const TDiagnosticFiles& files)
{
    const QString traceFile = "json.txt";
    TPedidoImportado imported;
    try {
        if (!FMessage.HasPedido)
            throw Exception("A mensagem não traz os dados do pedido.");
        FErp.RunInTransaction([&] {
            const std::optional<TPedidoImportado> earlier = FindImported();
            imported = earlier ? *earlier : WriteOrder();
        });
    } catch (const std::exception& failure) {
        files.WriteLines(traceFile, FMessage.Trace << "Erro: " + ExceptionMessage(failure));
        throw;
    }
    files.WriteLines(traceFile, FMessage.Trace);
    return imported;
}

std::optional<TPedidoImportado> TPedidoUpload::FindImported() const
{
    // The model stores a device or a representative of 0 as null.
    const TPedido& pedido = FMessage.Pedido;
    const TFirebirdRows found =
        FErp.Open("select first 1 PED_SEQ, PED_UDI from PEDIDO where PED_EMP = 1 and PED_ORI = :ORI and PED_INT = :INT "
                  "and PED_RDS is not distinct from nullif(cast(:RDS as integer), 0) "
                  "and PED_REP is not distinct from nullif(cast(:REP as integer), 0)",
                  {{"ORI", TPedido::OrigemToInt(pedido.Origem)},
                   {"INT", pedido.Integracao.Get()},
                   {"RDS", pedido.RepDispositivo.Get()},
                   {"REP", pedido.Representante.Get()}});
    if (found.IsEmpty())
        return std::nullopt;
    return TPedidoImportado{found.Row(0)["PED_SEQ"].AsInteger(), found.Row(0)["PED_UDI"].AsDateTime()};
}

TPedidoImportado TPedidoUpload::WriteOrder()
{
    if (!FMessage.HasCliente)
        throw Exception("A mensagem não traz os dados do cliente.");
    // In whole seconds, as it is stored: a repeated upload is told the same.
    const QDateTime now = QDateTime::fromSecsSinceEpoch(QDateTime::currentSecsSinceEpoch());
    const int cliente = WritePerson();
    TakeRepresentativeTerms();
    LinkCustomer(cliente);
    WriteHead(cliente, now);
    WriteDelivery();
    for (const QList<TUploadItem>& lines : ByProduct(FMessage.Itens))
        WriteItem(lines);
    return {FMessage.Pedido.Sequencial, now};
}

int TPedidoUpload::WritePerson()
{
    TColaborador& pessoa = FMessage.Colaborador;
    // An empty document is nobody's: it would find, and overwrite, any person who has none.
    const TFirebirdRows known =
        FErp.Open("select first 1 COL_COD from COLABORADOR where COL_TIP = :TIP and COL_INF <> '' and COL_INF = " +
                      AnyWidth("INF"),
                  {{"TIP", TipoInscricaoToStr(pessoa.Tipo)}, {"INF", LookupText(pessoa.Inscricao)}});
    pessoa.Codigo = known.IsEmpty() ? 0 : known.Row(0).Field(0).AsInteger();
    pessoa.Where = "COL_COD = :COL_COD";
    pessoa.GeraLancto(known.IsEmpty() ? tmInsert : tmUpdate);
    return pessoa.Codigo;
}

/// Commission, invoicing branch and collection agreement, where the ERP has them.
void TPedidoUpload::TakeRepresentativeTerms()
{
    TPedido& pedido = FMessage.Pedido;
    const TFirebirdParams representante{{"REP", pedido.Representante.Get()}};
    for (const TFirebirdRow row :
         FErp.Open("select REP_FPC, REP_PEV from REPRESENTANTE where REP_EMP = 1 and REP_COL = :REP", representante)) {
        pedido.FormaComissao = row["REP_FPC"].AsInteger();
        pedido.PercComissao = row["REP_PEV"].AsCurrency();
    }
    for (const TFirebirdRow row :
         FErp.Open("select PRR_FAT from REPRESENTANTEPREPOSTO where PRR_EMP = 1 and PRR_COD = 1 and PRR_REP = :REP",
                   representante))
        pedido.Filial = row["PRR_FAT"].AsInteger();
    for (const TFirebirdRow row :
         FErp.Open("select first 1 CTA_BCO, FPC_CVC from FORMAPAGTOCONVENIO "
                   "inner join FORMAPAGTO on FPA_COD = FPC_FPA and FPA_CBA = 'S' "
                   "inner join CONVENIOCOBRANCA on CVC_EMP = FPC_EMP and CVC_FIL = FPC_FIL and CVC_COD = FPC_CVC "
                   "inner join CONTA on CTA_COD = CVC_CTA where FPC_EMP = 1 and FPC_FIL = :FIL and FPC_FPA = :FPA",
                   {{"FIL", pedido.Filial.Get()}, {"FPA", pedido.FormaPagto.Get()}})) {
        pedido.Banco = row["CTA_BCO"].AsInteger();
        pedido.ConvenioCobranca = row["FPC_CVC"].AsInteger();
    }
}

void TPedidoUpload::LinkCustomer(int codigo)
{
    TColaboradorEmpresa ofCompany(FErp);
    ofCompany.Empresa = Empresa;
    ofCompany.Codigo = codigo;
    ofCompany.GeraLancto(tmUpdateInsert);

    FMessage.Cliente.Empresa = Empresa;
    FMessage.Cliente.Codigo = codigo;
    FMessage.Cliente.GeraLancto(tmUpdateInsert);

    TClienteRepresentante ofRepresentative(FErp);
    ofRepresentative.Empresa = Empresa;
    ofRepresentative.Filial = FMessage.Pedido.Filial;
    ofRepresentative.Cliente = codigo;
    ofRepresentative.Representante = FMessage.Pedido.Representante;
    ofRepresentative.GeraLancto(tmUpdateInsert);
}

void TPedidoUpload::WriteHead(int cliente, const QDateTime& now)
{
    TPedido& pedido = FMessage.Pedido;
    pedido.Empresa = Empresa;
    pedido.Codigo = 0;
    pedido.Sequencial = 0;
    pedido.Usuario = Usuario;
    pedido.Situacao = spAnalise;
    pedido.TipoPedido = tpPedidoCliente;
    pedido.DataInclusao = now;
    pedido.Colaborador = cliente;
    pedido.AtualizaEstEcommerce = FEstoqueEcommerce ? tcSim : tcNao;
    if (pedido.Obs.Get().isEmpty())
        pedido.Obs = QStringList{pedido.Obs1, pedido.Obs2, pedido.Obs3, pedido.Obs4, pedido.Obs5}.join('\r');
    pedido.GeraLancto(tmInsert);
}

void TPedidoUpload::WriteDelivery() const
{
    const TColaborador& pessoa = FMessage.Colaborador;
    const TCliente& cliente = FMessage.Cliente;
    if (cliente.EntregaMunicipio <= 0 || cliente.EntregaCep.Get().isEmpty())
        return;
    // Not through its model, which would leave null what is to be an empty text.
    FErp.ExecSQL("insert into PEDIDOENTREGA (PET_PED, PET_INF, PET_NOM, PET_END, PET_NRO, PET_CPL, PET_BAI, PET_MUN, "
                 "PET_CEP, PET_DDD, PET_FON, PET_DDF, PET_FAX, PET_DDC, PET_CEL, PET_EMA) "
                 "values (:PED, :INF, '', :RUA, :NRO, :CPL, :BAI, :MUN, :CEP, :DDD, :FON, '', '', :DDC, :CEL, :EMA)",
                 {{"PED", FMessage.Pedido.Codigo.Get()},
                  {"INF", pessoa.Inscricao.Get()},
                  {"RUA", cliente.EntregaEndereco.Get()},
                  {"NRO", cliente.EntregaNumero.Get()},
                  {"CPL", cliente.EntregaComplemento.Get()},
                  {"BAI", cliente.EntregaBairro.Get()},
                  {"MUN", cliente.EntregaMunicipio.Get()},
                  {"CEP", cliente.EntregaCep.Get()},
                  {"DDD", pessoa.DDD.Get()},
                  {"FON", pessoa.Fone.Get()},
                  {"DDC", pessoa.DDC.Get()},
                  {"CEL", pessoa.Celular.Get()},
                  {"EMA", pessoa.Email.Get()}});
}

/// An order has one row for each product. Several lines of one product are merged, and priced by size.
void TPedidoUpload::WriteItem(const QList<TUploadItem>& lines) const
{
    TPedidoItens item(FErp);
    item.Codigo = 0;
    item.Empresa = Empresa;
    item.Pedido = FMessage.Pedido.Codigo;
    item.Usuario = Usuario;
    item.AtualizaEstEcommerce = FEstoqueEcommerce ? taeSim : taeNao;
    item.Produto = lines.last().Produto;
    item.Grade = lines.last().Grade;
    item.ValorUnitario = lines.last().ValorUnitario;
    if (lines.size() > 1)
        item.PrecoPorTamanho = "S";
    for (int position = 1; position <= SizeCount; ++position)
        FillSize(item, position, lines);
    // Of the earlier lines, only whole pieces count.
    Currency total;
    for (const TUploadItem& line : lines)
        total = Currency::FromInteger(total.Scaled() / Currency::Scale) + line.Quantidade;
    item.Quantidade = total;
    item.GeraLancto(tmInsert);
}
