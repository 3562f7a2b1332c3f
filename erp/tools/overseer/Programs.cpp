#include "erp/tools/overseer/Programs.h"

#include "erp/foundation/Geral.h"
#include "erp/foundation/Paths.h"
#include "platform/rtl/OutsideNames.h"
#include "platform/system/Processes.h"
#include "platform/system/SystemError.h"

#include <QFile>

TPrograms::TPrograms(TToolHome& home) : FHome(home), FServices(CreateServiceManager(home.Settings)) {}

QList<TProgramState> TPrograms::Look() const
{
    QList<TProgramState> states;
    for (const TModelServico& servico : FHome.DM.Servicos.listagemAtivos()) {
        TProgramState state{.Servico = servico, .HasLog = QFile::exists(LogFile(servico))};
        // One program that cannot be asked must not hide the others.
        FHome.Log.Attempt([&] { state.Running = ProcessoAtivo(servico); });
        FHome.Log.Registra("Caminho LOG --> " + LogFile(servico));
        states << state;
    }
    return states;
}

QString TPrograms::LogFile(const TModelServico& servico) const
{
    return servico.DescricaoLog(FHome.Settings.GetHome());
}

void TPrograms::Start(const TModelServico& servico) const
{
    if (servico.isServico())
        FServices->Start(servico.DescricaoServico());
    else
        StartDetached(ProgramFile(servico));
}

void TPrograms::Stop(const TModelServico& servico) const
{
    if (servico.isServico())
        return FServices->Stop(servico.DescricaoServico());
    if (StringToEnumSistema(servico.Descricao) == TEnumSistema::Overseer)
        return;
    for (const qint64 id : FindProcesses(ProgramFile(servico)))
        EndProcess(id, TEndProcess::Ask);
}

void TPrograms::KeepWatchpostRunning() const
{
    IniciarServico(TEnumSistema::Watchpost, FHome.DM.Servicos, *FServices);
}

bool TPrograms::ProcessoAtivo(const TModelServico& servico) const
{
    return servico.isServico() ? FServices->IsRunning(servico.DescricaoServico())
                               : !FindProcesses(ProgramFile(servico)).isEmpty();
}

QString TPrograms::ProgramFile(const TModelServico& servico) const
{
    if (!IsPlainFileName(servico.DescricaoProcesso()))
        throw ESystemError("'" + servico.Descricao + "' não é o nome de um programa");
    return JoinPath(ProgramFolder(FHome.Settings), servico.DescricaoProcesso());
}
