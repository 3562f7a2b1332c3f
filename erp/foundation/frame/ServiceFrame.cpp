#include "erp/foundation/frame/ServiceFrame.h"

#include "erp/foundation/Geral.h"
#include "erp/foundation/Sistema.h"
#include "erp/foundation/frame/ServiceThread.h"
#include "platform/firebird/FirebirdClient.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QCoreApplication>

#include <atomic>
#include <iostream>
#include <sys/stat.h>
#include <thread>

namespace {

constexpr std::chrono::milliseconds RetryPause(10);

} // namespace

TServiceFrame::TServiceFrame(TServiceProgram program, TSettings settings, std::unique_ptr<IServiceManager> services)
    : FProgram(std::move(program)), FSettings(std::move(settings)), FServices(std::move(services)),
      FLog(FSettings.GetHome(), FProgram.Sistema)
{}

std::unique_ptr<TFrmDM> TServiceFrame::OpenDataModule(TConfigDatabase::TLockedEvent onLocked)
{
    return std::make_unique<TFrmDM>(
        FSettings, [this](const QString& message) { FLog.Registra(message); }, std::move(onLocked));
}

std::unique_ptr<TFirebirdConnection> TServiceFrame::OpenStation(const TModelEstacao& estacao)
{
    std::unique_ptr<TFirebirdConnection> connection;
    const auto connect = [&](TFirebirdProtocol protocol) {
        connection = std::make_unique<TFirebirdConnection>(estacao.getServidor(protocol), estacao.ArquivoFDB);
    };
    if (!FLog.Attempt([&] { connect(TFirebirdProtocol::TcpIp); }, "Erro DBX Conexão Tentativa 1 --> "))
        connect(TFirebirdProtocol::Local);
    return connection;
}

void TServiceFrame::PrepareConfiguration()
{
    bool logged = false;
    const auto waitUntilStopped = [&] {
        if (!std::exchange(logged, true))
            FLog.Registra("A configuração está bloqueada por outro programa. Aguardando...");
        return !FStop.Wait(RetryPause);
    };
    const std::unique_ptr<TFrmDM> dm = OpenDataModule(waitUntilStopped);
    // A timer without a row never fires, so the migration comes first. The service then goes on with what there is.
    const bool migrated = dm->VersaoSistema.AtualizarBancoDados();
    const bool recorded = dm->Servicos.atualizarVersaoServico(FProgram.Sistema, FProgram.Versao);
    if ((!migrated || !recorded) && !FStop.IsSet())
        FLog.Registra("A configuração não foi atualizada, e pode faltar um temporizador.");
    FLog.Attempt([&] { FServices->SetDescription(NomeServico(FProgram.Sistema), FProgram.Descricao); });
}

bool TServiceFrame::Run(const std::vector<TThreadSetup>& threads)
{
    try {
        PrepareConfiguration();
    } catch (const EDatabaseError&) {
        // A wait that the service's end cuts short is no failure.
        if (!FStop.IsSet())
            throw;
    }
    if (FStop.IsSet())
        return true;
    std::atomic<bool> failed = false;
    const auto runThread = [&](const TThreadSetup& setup) {
        const bool ended = FLog.Attempt([&] {
            TServiceThread thread(*this);
            setup(thread);
            thread.RunTimers();
        });
        if (!ended)
            failed = true;
        FStop.Set();
    };
    {
        std::vector<std::jthread> running;
        for (const TThreadSetup& setup : threads)
            running.emplace_back(runThread, std::cref(setup));
    }
    return !failed;
}

void TServiceFrame::PararServico()
{
    FLog.Registra("Parando Execução");
    FStop.Set();
}

int RunService(int argc, char** argv, const TServiceProgram& program, const std::vector<TThreadSetup>& threads)
{
    const QCoreApplication application(argc, argv);
    return RunInFrame(program, [&](TServiceFrame& frame) { return frame.Run(threads); });
}

int RunInFrame(const TServiceProgram& program, const std::function<bool(TServiceFrame&)>& run)
{
    // Backups and logs hold a shop's data. A unit closes them to others, and a plain process must do no less.
    umask(umask(0) | S_IRWXO);
    QCoreApplication::setApplicationVersion(program.Versao);
    const QString name = NomeServico(program.Sistema);
    try {
        const TSettings settings = TSistema::GetInstance().LoadSettings();
        const std::optional<TFileLock> onlyOne = TFileLock::TryAcquire(settings.GetHome() + LowerCase(name) + ".lock");
        if (!onlyOne)
            throw Exception("It is running already in " + settings.GetHome());
        TServiceFrame frame(program, settings, CreateServiceManager(settings));
        frame.GetStop().SetOnTermination();
        const TFirebirdClient firebird([&frame] { return frame.GetStop().IsSet(); });
        if (!run(frame))
            throw Exception(
                Format("It could not start: see %s%s", settings.GetHome(), EnumSistemaToLog(program.Sistema)));
        return EXIT_SUCCESS;
    } catch (const std::exception& failure) {
        std::cerr << Format("%s: %s", name, ExceptionMessage(failure)).toStdString() << std::endl;
        return EXIT_FAILURE;
    }
}
