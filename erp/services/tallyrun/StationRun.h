#pragma once

#include "erp/foundation/Changes.h"
#include "erp/foundation/frame/ServiceFrame.h"

/// How long tallyrun waits for others.
struct TTallyrunOptions {
    /// For an API that is silent.
    std::chrono::milliseconds ApiTimeout = std::chrono::minutes(2);
    /// For a change that is still open.
    std::chrono::seconds Patience = UsualPatience;
};

/// What tallyrun remembers of one station from tick to tick. A restart forgets it.
struct TStationMemory {
    /// By table: the GUID behind which the next batch begins.
    QHash<QString, qint64> Positions;
    /// The earliest time of the next gap check.
    std::chrono::steady_clock::time_point TimerValidaTitulo = std::chrono::steady_clock::time_point::min();
    /// The copy in memory of TEstornosPendentes.
    QList<qint64> Estornos;
};

/// What all senders of one station share during one tick, on the service's thread.
struct TStationRun {
    TServiceFrame& Frame;
    TFirebirdConnection& Conexao;
    QString Contrato;
    int Filial;
    TStationMemory& Memory;
    TTallyrunOptions Options = {};
    /// Tells apart two stations of one contract and branch.
    int Plataforma = 0;

    bool IsMatriz() const { return Filial == 1; }
    void Log(const QString& message) const { Frame.GetLog().RegistraLonga(message); }
};
