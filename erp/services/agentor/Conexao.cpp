#include "erp/services/agentor/Conexao.h"

#include <QScopeGuard>

namespace {

/// A connection that broke, as in a restart of the server, shows that only when it is used.
bool StartsTransactions(TFirebirdConnection& erp, TLogTorvale& log)
{
    return log.Attempt([&] { erp.RunInTransaction([] {}); });
}

} // namespace

QList<TModelEstacao> EstacoesRepresentante(const TFrmDM& dm)
{
    QList<TModelEstacao> estacoes = dm.Estacoes.listagemAtivas();
    estacoes.removeIf(
        [](const TModelEstacao& estacao) { return !estacao.isTorvaleRepresentante() || estacao.Filial != 1; });
    return estacoes;
}

TFirebirdConnection* TWorkerConnection::Conectar(TRestSession& session)
{
    TLogTorvale& log = FFrame.GetLog();
    bool connected = false;
    const auto logOutcome =
        qScopeGuard([&] { log.Registra(QString("Lantix conectado --> ") + (connected ? "True" : "False")); });

    log.Registra("Verifica Execução");
    if (FDM->Servicos.podeExecutar(TEnumSistema::Agentor))
        log.Registra("Inicio conexão");
    else if (!session.Admitted)
        return nullptr;
    connected = OpenFirstStation();
    if (!connected)
        return nullptr;
    session.Admitted = true;
    return FConexao.get();
}

bool TWorkerConnection::OpenFirstStation()
{
    std::exception_ptr lastFailure;
    for (const TModelEstacao& estacao : EstacoesRepresentante(*FDM)) {
        FFrame.GetLog().Registra("Conexão Lantix --> " + estacao.getConexao());
        try {
            Open(estacao);
            return true;
        } catch (const Exception& failure) {
            FFrame.GetLog().Registra(failure.Message());
            lastFailure = std::current_exception();
        }
    }
    if (lastFailure)
        std::rethrow_exception(lastFailure);
    return false;
}

void TWorkerConnection::Open(const TModelEstacao& estacao)
{
    if (FConexao && FEndereco == estacao.getConexao() && StartsTransactions(*FConexao, FFrame.GetLog()))
        return;
    FConexao.reset();
    FEndereco = estacao.getConexao();
    const auto settingOr = [this](TSettingKey key, const QString& ofStation) {
        key.Default = ofStation;
        return FFrame.GetSettings().Get(key);
    };
    TModelEstacao withLogin = estacao;
    withLogin.Usuario = settingOr(Setting::AgentorFirebirdUser, estacao.Usuario);
    withLogin.Senha = settingOr(Setting::AgentorFirebirdPassword, estacao.Senha);
    FConexao = FFrame.OpenStation(withLogin);
}
