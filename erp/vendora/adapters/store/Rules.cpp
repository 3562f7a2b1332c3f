#include "erp/vendora/adapters/store/Rules.h"

#include "erp/foundation/Lookup.h"
#include "erp/foundation/Textos.h"
#include "erp/vendora/orders/Cliente.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace Store {
namespace {

QString KindOf(const QString& documento)
{
    return documento.isEmpty() ? "" : TVOCliente{.Documento = documento}.GetTipoDocumento();
}

/// Null for one that is blank or not valid in that state.
QVariant ValidRegistration(const TVOCliente& cliente, const QString& estado)
{
    if (Trim(cliente.InscricaoEstadual).isEmpty())
        return {};
    QString refusal;
    ValidaInscricaoEstadual(cliente.InscricaoEstadual, estado, cliente.GetContribuinte(), refusal);
    return refusal.isEmpty() ? cliente.InscricaoEstadual : QVariant();
}

} // namespace

TStoreRules::TStoreRules(QList<TVOCliente> users)
    : TOrderRules({.Person = ColumnWidths, .Customer = ColumnWidths, .OrderDelivery = ColumnWidths}),
      FUsers(std::move(users))
{}

TFoundItems TStoreRules::FindItems(const TIntegration& integration, const QList<TVOPedidoItem>& items) const
{
    TFoundItems found;
    for (const TVOPedidoItem& item : items) {
        if (!integration.Settings.isMatriz()) {
            found.Lines.append({item, item.ProdutoErp, std::nullopt, item.TamanhoErp});
            continue;
        }
        const std::optional<int> grade = integration.FindInteger(
            "select PRO_GRD from PRODUTO where PRO_EMP = :EMP and PRO_COD = :PRO", {{"PRO", item.ProdutoErp}});
        // A product without sizes keeps its quantities in the first size, from where they are reported back.
        if (grade)
            found.Lines.append(
                {item, item.ProdutoErp, *grade > 0 ? grade : std::nullopt, std::max(item.TamanhoErp, 1)});
        else
            found.Unknown << item;
    }
    return found;
}

int TStoreRules::FindBuyer(const TIntegration& integration, const TVOCliente& cliente) const
{
    if (!integration.Settings.isMatriz()) {
        ImportaClientesStore(integration, cliente);
        return 0;
    }
    if (const std::optional<int> known = TDAOCliente::BuscaColaborador(integration, cliente)) {
        integration.Trace(TOrderEvent::BuyerFound, QString::number(*known));
        return *known;
    }
    if (FUsers.isEmpty())
        throw Exception("Nao foi possivel criar o Colaborador. A loja não conhece o documento '" + cliente.Documento +
                        "'.");
    int codigo = 0;
    for (const TVOCliente& user : FUsers) {
        const std::optional<int> known = TDAOCliente::BuscaColaborador(integration, user);
        codigo = known ? *known : TDAOCliente::CadastraColaborador(integration, *this, user);
    }
    return codigo;
}

/// The order carries the buyer's name and document itself, so it does not fail with the buyer.
void TStoreRules::ImportaClientesStore(const TIntegration& integration, const TVOCliente& cliente) const
{
    if (cliente.Documento.isEmpty() || TDAOCliente::ExisteCliente(integration, cliente))
        return;
    const QString notRegistered = "Cliente " + cliente.Documento + " não cadastrado -> ";
    const TFirebirdRows cities = integration.Open("select MUN_EST from MUNICIPIO where MUN_IBG = " + AnyWidth("IBG"),
                                                  {{"IBG", LookupText(cliente.Endereco.IBGE)}});
    if (cliente.Endereco.IBGE.isEmpty() || cities.IsEmpty())
        return integration.Log(notRegistered + "município '" + cliente.Endereco.IBGE + "' desconhecido");
    try {
        TDAOCliente::CadastraCliente(integration, cliente.Cut(Widths.Customer),
                                     ValidRegistration(cliente, cities.Row(0).Field(0).AsString()));
    } catch (const EDatabaseError& failure) {
        integration.Log(notRegistered + failure.Message());
    }
}

void TStoreRules::FillOrder(TPedido& head, const TIntegration& integration, const TVOPedido& pedido) const
{
    head.Documento = QString::number(pedido.Integracao);
    head.StatusEcommerce = seImportado;
    head.DataInclusao = integration.Today();
    head.PreVenda = std::max(pedido.PreVenda, 0);
    head.Filial = pedido.Filial;
    if (pedido.FilialEntrega > 0 && pedido.FilialEntrega != pedido.Filial) {
        head.TipoPedido = tpPedidoFilial;
        head.FilialSolicitante = pedido.FilialEntrega;
    }
    if (pedido.Vendedor.Codigo)
        head.Representante = *pedido.Vendedor.Codigo;
}

QString TStoreRules::Identifier(const TOrderLine& line) const
{
    return Format("%d-%d", line.TamanhoErp, line.Integracao);
}

TFirebirdParams TStoreRules::BranchColumns(const TVOPedido& pedido) const
{
    const TVOCliente& cliente = pedido.Cliente;
    return {{"PED_STS", QString::number(StatusImported)},
            {"PED_TPC", KindOf(cliente.Documento)},
            {"PED_NOM", CorrigeAcentoUpper(cliente.Nome).left(Widths.Person.Nome)},
            {"PED_FUN", pedido.Vendedor.Codigo.value_or(0)},
            {"PED_PVG", cliente.Privilegio},
            {"PED_TPO", KindOf(pedido.DocumentoOrigem)},
            {"PED_INO", pedido.DocumentoOrigem},
            {"PED_PVD", pedido.PreVenda}};
}

} // namespace Store
