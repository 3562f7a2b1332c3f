#pragma once

#include "erp/tools/common/ToolHome.h"
#include "platform/system/ServiceManager.h"

/// A program's row, and how the program was found at the last look.
struct TProgramState {
    TModelServico Servico;
    bool Running = false;
    bool HasLog = false;
};

/// The active programs of an installation: services through their manager, the others as processes of the program
/// folder. Nothing waits for a program to start or end. Main thread only; refusals raise.
class TPrograms {
public:
    explicit TPrograms(TToolHome& home);

    QList<TProgramState> Look() const;
    QString LogFile(const TModelServico& servico) const;
    void Start(const TModelServico& servico) const;
    /// Asks it to end after its current piece of work. overseer itself is left alone.
    void Stop(const TModelServico& servico) const;
    void KeepWatchpostRunning() const;

private:
    bool ProcessoAtivo(const TModelServico& servico) const;
    QString ProgramFile(const TModelServico& servico) const;

    TToolHome& FHome;
    const std::unique_ptr<IServiceManager> FServices;
};
