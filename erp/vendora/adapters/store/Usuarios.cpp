#include "erp/vendora/adapters/store/Usuarios.h"

#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/store/Store.h"
#include "erp/vendora/orders/Rules.h"
#include "platform/rtl/Format.h"

namespace Store {
namespace {

constexpr int AreaCodeWidth = 3;
constexpr int DocumentWidth = 20;

QList<TUsuario> AskForUsers(TStoreSession& store, const QStringList& conditions)
{
    const QStringList lines = QStringList{"{", Format(R"("marca": %d)", store.Marca.id)} << conditions << "}";
    return ReadAnswer<TStoreUsuarios>(store.Get("/filiais/usuarios", lines)).usuarios;
}

void NotifyOnce(const TStoreSession& store, const TUsuario& user)
{
    const TFirebirdParams params{{"STORE", StoreEcommerce},
                                 {"NOM", user.nome.left(ColumnWidths.Nome)},
                                 {"INC", user.inscricao.left(DocumentWidth)}};
    store.RunLocked([&] {
        if (store.FindInteger("select 1 from NOTIFICACOES "
                              "where NOT_TIP = 1 and NOT_ECO = :STORE and NOT_NOM = :NOM and NOT_INC = :INC",
                              params))
            return;
        store.ExecSQL("insert into NOTIFICACOES (NOT_TIP, NOT_ECO, NOT_NOM, NOT_INC) values (1, :STORE, :NOM, :INC)",
                      params);
    });
}

void NotifyRequests(TStoreSession& store)
{
    for (const TUsuario& user :
         AskForUsers(store, {Format(R"(, "filial": %d)", store.Settings.Filial), R"(, "permissao":  [2])"})) {
        if (!user.marcasFiliaisUsuarios.isEmpty())
            NotifyOnce(store, user);
    }
}

} // namespace

TVOCliente ToCliente(const TStoreSession& store, const TUsuario& user)
{
    const TEnderecos address = user.enderecos.value(0);
    // The head office finds a municipality by its name, a branch by its number.
    TVOEndereco endereco{.Rua = address.logradouro,
                         .Bairro = address.bairro,
                         .Complemento = address.complemento,
                         .Estado = address.estado,
                         .Cidade = address.municipio,
                         .IBGE = store.Settings.isMatriz() ? QString() : address.municipioIBGE};
    endereco.SetNumero(address.numero);
    endereco.SetCep(address.cep);
    return {.Documento = SomenteNumeros(user.inscricao),
            .Email = user.email,
            .InscricaoEstadual = user.inscricaoEstadual,
            .Nome = user.nome,
            .Apelido = user.nome,
            .Telefone = user.fone,
            .TelefoneDDD = user.ddd.left(AreaCodeWidth),
            .Celular = user.celular,
            .CelularDDD = user.ddc.left(AreaCodeWidth),
            .Endereco = endereco,
            .Entrega = endereco,
            .Privilegio = user.privilegio};
}

QList<TVOCliente> AskForBuyer(TStoreSession& store, const QString& documento)
{
    store.Trace(TOrderEvent::BuyerUnknown, documento);
    if (documento.isEmpty())
        return {};
    store.LogEcommerce.Log("Consultando o colaborador " + documento + " no store");
    QList<TVOCliente> buyers;
    for (const TUsuario& user : AskForUsers(store, {R"(,"inscricao": )" + AsJson(documento)}))
        buyers << ToCliente(store, user);
    if (!buyers.isEmpty())
        store.Trace(TOrderEvent::BuyerFound, documento);
    return buyers;
}

QString TStoreAtualizacao::VerificaSolicitacaoCliente(TShopSession& session)
{
    TLogTorvale& log = session.Row.Frame.GetLog();
    const auto check = [&] {
        TStoreSession& store = TStoreSession::LoggedIn(session);
        log.Attempt([&] { NotifyRequests(store); }, "VerificaSolicitacaoCliente erro consulta: ");
    };
    log.Attempt(check, "VerificaSolicitacaoCliente erro: ");
    return "VerificaSolicitacaoCliente fim";
}

} // namespace Store
