#pragma once

// The three tables that say when the programs work. Reads raise; writes answer whether they were stored.

#include "erp/foundation/config/Estacao.h"

#include <chrono>

/// One row of TEMPORIZADOR.
struct TModelTemporizador {
    int Codigo = 0;
    QString Descricao = {};
    qint64 Tempo = 0; ///< in milliseconds
};

/// The table TEMPORIZADOR: intervals by name.
class TControllerTemporizador {
public:
    explicit TControllerTemporizador(const TConfigDatabase& database) : FDatabase(database) {}

    /// A name without a row gives 0, and a timer of 0 never fires.
    std::chrono::milliseconds obterPor(const QString& nome) const;
    /// By name.
    QList<TModelTemporizador> listagem() const;
    /// Stores `Tempo` only.
    [[nodiscard]] bool alterar(const TModelTemporizador& antes, const TModelTemporizador& depois) const;

private:
    const TConfigDatabase& FDatabase;
};

/// One row of HORARIO: the weekdays ("S" or "N") and the time at which a station is backed up.
struct TModelHorario {
    int Codigo = 0;
    QString Segunda = "N";
    QString Terca = "N";
    QString Quarta = "N";
    QString Quinta = "N";
    QString Sexta = "N";
    QString Sabado = "N";
    QString Domingo = "N";
    QString Horario = {}; ///< as stored: "0830", or the column's default "08:00"

    QString ToString() const;
};

/// The table HORARIO. Schedules are stored under platform 1, whatever their station's platform is.
class TControllerHorario {
public:
    explicit TControllerHorario(const TConfigDatabase& database) : FDatabase(database) {}

    QList<TModelHorario> listagem(const TModelEstacao& estacao) const;
    [[nodiscard]] bool inserir(const TModelEstacao& estacao, const TModelHorario& horario) const;
    [[nodiscard]] bool alterar(const TModelHorario& antes, const TModelHorario& depois) const;
    [[nodiscard]] bool deletarPorCodigo(int codigo) const;
    /// Goes by the key's own platform, so deleting a station of another platform keeps the schedules.
    [[nodiscard]] bool excluir(const TChaveEstacao& estacao) const;

private:
    const TConfigDatabase& FDatabase;
};

/// One row of HORARIO_EXECUCAO: a backup that fell due and has not succeeded yet.
struct TModelHorarioExecucao {
    int Codigo = 0;
    TModelEstacao Estacao = {}; ///< empty when the station no longer exists
    QString Sistema = {};
};

/// The table HORARIO_EXECUCAO, the queue of backups.
class TControllerHorarioExecucao {
public:
    explicit TControllerHorarioExecucao(const TConfigDatabase& database) : FDatabase(database) {}

    [[nodiscard]] bool inserirAtualizar(const TModelHorarioExecucao& horario) const;
    /// Oldest first.
    QList<TModelHorarioExecucao> listagemExecucao() const;
    /// Whether a run that was queued at most that long ago still waits or runs.
    bool existeAgendadaHa(std::chrono::hours age) const;
    [[nodiscard]] bool deletarPorCodigo(const TModelHorarioExecucao& horario) const;
    [[nodiscard]] bool excluir(const TChaveEstacao& estacao) const;

private:
    const TConfigDatabase& FDatabase;
};
