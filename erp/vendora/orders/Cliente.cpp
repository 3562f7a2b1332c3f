#include "erp/vendora/orders/Cliente.h"

#include "erp/foundation/Lookup.h"
#include "erp/foundation/Textos.h"
#include "erp/foundation/models/Colaborador.h"
#include "platform/rtl/Text.h"

namespace {

TFirebirdParams DocumentParams(const TVOCliente& cliente)
{
    return {{"TIP", cliente.GetTipoDocumento()}, {"INF", LookupText(cliente.Documento)}};
}

int InsertPerson(const TIntegration& integration, const TVOCliente& cliente)
{
    TColaborador pessoa(integration.Erp);
    pessoa.Codigo = 0;
    pessoa.Apelido = cliente.Apelido;
    pessoa.RazaoSocial = cliente.Nome;
    pessoa.NomeFantasia = cliente.Nome;
    pessoa.Tipo = StrToTipoInscricao(cliente.GetTipoDocumento());
    pessoa.Inscricao = cliente.Documento;
    pessoa.Contribuinte = cliente.GetContribuinte();
    pessoa.Pais = cliente.Endereco.Pais;
    FillAddress(pessoa, integration, cliente.Endereco);
    FillContact(pessoa, cliente);
    pessoa.GeraLancto(tmInsert);
    integration.Trace(TOrderEvent::PersonWritten, QString::number(pessoa.Codigo));
    return pessoa.Codigo;
}

void LinkToCompany(const TIntegration& integration, int codigo)
{
    if (integration.FindInteger("select COE_EMP from COLABORADOREMPRESA where COE_EMP = :EMP and COE_COL = :COL",
                                {{"COL", codigo}}))
        return;
    TColaboradorEmpresa link(integration.Erp);
    link.Empresa = integration.Settings.Empresa;
    link.Codigo = codigo;
    link.GeraLancto(tmInsert);
    integration.Trace(TOrderEvent::CompanyLinkWritten);
}

void InsertCustomer(const TIntegration& integration, int codigo, const TVOEndereco& entrega)
{
    TCliente cliente(integration.Erp);
    cliente.Empresa = integration.Settings.Empresa;
    cliente.Codigo = codigo;
    cliente.EntregaEndereco = entrega.Rua;
    cliente.EntregaNumero = entrega.Numero;
    cliente.EntregaComplemento = entrega.Complemento;
    cliente.EntregaBairro = entrega.Bairro;
    cliente.EntregaMunicipio = TDAOCliente::ConverteMunicipio(integration, entrega, TCitySearch::AlsoBySound);
    cliente.EntregaCep = entrega.Cep;
    cliente.Responsavel = rsFafbrica;
    cliente.GeraLancto(tmInsert);
    integration.Trace(TOrderEvent::CustomerWritten);
}

/// Tells the shop's log how a registration begins and ends.
int Register(const TIntegration& integration, const std::function<int()>& write)
{
    integration.Trace(TOrderEvent::BuyerBeginning);
    try {
        const int codigo = write();
        integration.Trace(TOrderEvent::BuyerRegistered, QString::number(codigo));
        return codigo;
    } catch (const Exception& failure) {
        integration.Trace(TOrderEvent::BuyerFailed, failure.Message());
        throw;
    }
}

template <class TEntrega>
void InsertDelivery(TEntrega& entrega, const TIntegration& integration, const TVOCliente& cliente)
{
    entrega.Inscricao = cliente.Documento;
    entrega.Nome = cliente.Nome;
    FillAddress(entrega, integration, cliente.Entrega);
    FillContact(entrega, cliente);
    entrega.GeraLancto(tmInsert);
}

} // namespace

int TDAOCliente::Cadastrar(const TIntegration& integration, const TOrderRules& rules, const TVOCliente& cliente)
{
    if (!integration.Settings.isMatriz()) {
        if (ExisteCliente(integration, cliente))
            return 0;
        integration.Trace(TOrderEvent::BuyerUnknown, cliente.Documento);
        return Register(integration, [&] {
            CadastraCliente(integration, cliente.Cut(rules.Widths.Customer));
            return 0;
        });
    }
    if (const std::optional<int> known = BuscaColaborador(integration, cliente)) {
        integration.Trace(TOrderEvent::BuyerFound, QString::number(*known));
        return *known;
    }
    integration.Trace(TOrderEvent::BuyerUnknown, cliente.Documento);
    return CadastraColaborador(integration, rules, cliente);
}

std::optional<int> TDAOCliente::BuscaColaborador(const TIntegration& integration, const TVOCliente& cliente)
{
    if (cliente.Documento.isEmpty())
        return std::nullopt;
    return integration.FindInteger("select first 1 COL_COD from COLABORADOR where COL_TIP = :TIP and COL_INF = " +
                                       AnyWidth("INF"),
                                   DocumentParams(cliente));
}

int TDAOCliente::CadastraColaborador(const TIntegration& integration, const TOrderRules& rules,
                                     const TVOCliente& cliente)
{
    return Register(integration, [&] {
        const int codigo = InsertPerson(integration, cliente.Cut(rules.Widths.Person));
        LinkToCompany(integration, codigo);
        if (const std::optional<TVOEndereco> entrega = rules.CustomerAddress(cliente))
            InsertCustomer(integration, codigo, entrega->Cut(rules.Widths.Customer));
        return codigo;
    });
}

bool TDAOCliente::ExisteCliente(const TIntegration& integration, const TVOCliente& cliente)
{
    return !cliente.Documento.isEmpty() &&
           integration.FindInteger("select 1 from CLIENTE where CLI_TIP = :TIP and CLI_INF = " + AnyWidth("INF"),
                                   DocumentParams(cliente));
}

void TDAOCliente::CadastraCliente(const TIntegration& integration, const TVOCliente& cliente,
                                  const QVariant& inscricaoEstadual)
{
    // The document is a branch's key of the customer: without one, this would overwrite somebody else.
    if (cliente.Documento.isEmpty())
        return;
    const TVOEndereco& endereco = cliente.Endereco;
    integration.ExecSQL(
        "update or insert into CLIENTE (CLI_TIP, CLI_INF, CLI_RAZ, CLI_INE, CLI_EMA, CLI_DDD, CLI_FON, "
        "CLI_DDC, CLI_CEL, CLI_END, CLI_NRO, CLI_BAI, CLI_CPL, CLI_CEP, CLI_MUN) "
        "values (:TIP, :INF, :RAZ, :INE, :EMA, :DDD, :FON, :DDC, :CEL, :RUA, :NRO, :BAI, :CPL, :CEP, :MUN)",
        DocumentParams(cliente) +
            TFirebirdParams{{"RAZ", cliente.Nome},
                            {"INE", inscricaoEstadual},
                            {"EMA", cliente.Email},
                            {"DDD", cliente.TelefoneDDD},
                            {"FON", cliente.Telefone},
                            {"DDC", cliente.CelularDDD},
                            {"CEL", cliente.Celular},
                            {"RUA", endereco.Rua},
                            {"NRO", endereco.Numero},
                            {"BAI", endereco.Bairro},
                            {"CPL", endereco.Complemento},
                            {"CEP", endereco.Cep},
                            {"MUN", ConverteMunicipio(integration, endereco, TCitySearch::Exact)}});
    integration.Trace(TOrderEvent::CustomerWritten);
}

int TDAOCliente::ConverteMunicipio(const TIntegration& integration, const TVOEndereco& endereco, TCitySearch search)
{
    // The ERP's procedure for sounds takes no more than the longest name.
    constexpr int LongestName = 50;
    const QString cidade = SameText(endereco.Cidade, "PARATI") ? "PARATY" : UpperCase(RemoveAcentos(endereco.Cidade));
    const TFirebirdParams params{{"EST", LookupText(UpperCase(endereco.Estado))},
                                 {"NOM", LookupText(cidade)},
                                 {"IBG", LookupText(SomenteNumeros(endereco.IBGE))}};
    const auto find = [&](const QString& condition) {
        const int code =
            integration.FindInteger("select MUN_COD from MUNICIPIO where " + condition, params).value_or(0);
        return code > 0 ? code : MunicipioNaoInformado;
    };

    const QString inState = "MUN_EST = " + AnyWidth("EST");
    const int code =
        find(endereco.IBGE.isEmpty() ? inState + " and MUN_NOM = " + AnyWidth("NOM") : "MUN_IBG = " + AnyWidth("IBG"));
    if (code != MunicipioNaoInformado || search == TCitySearch::Exact || cidade.size() > LongestName)
        return code;
    return find(inState + " and (select * from SP_SOUNDEX(MUNICIPIO.MUN_NOM)) = (select * from SP_SOUNDEX(:NOM))");
}

void GravaEntregaPedido(const TIntegration& integration, int pedido, const TVOCliente& cliente)
{
    TPedidoEntrega entrega(integration.Erp);
    entrega.Pedido = pedido;
    integration.Trace(TOrderEvent::BeforeDelivery);
    InsertDelivery(entrega, integration, cliente);
    integration.Trace(TOrderEvent::AfterDelivery);
}

void GravaEntregaVenda(const TIntegration& integration, int movimento, const TVOCliente& cliente)
{
    TMovimentoEntrega entrega(integration.Erp);
    entrega.Movimento = movimento;
    InsertDelivery(entrega, integration, cliente);
}
