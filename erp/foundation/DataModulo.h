#pragma once

#include "erp/foundation/config/Arquivo.h"
#include "erp/foundation/config/Horario.h"
#include "erp/foundation/config/Servico.h"
#include "erp/foundation/config/Versao.h"

/// The configuration database "overseer.sqlite" in the home folder, with the operations on each of its tables.
/// All programs of an installation share the file. Each thread makes its own data module and uses only that.
/// Opening and reading raise EDatabaseError; a write that fails tells `onError` and answers false.
class TFrmDM {
public:
    TFrmDM(const TSettings& settings, TConfigDatabase::TErrorEvent onError, TConfigDatabase::TLockedEvent onLocked = {})
        : SQLiteConnection(settings, std::move(onError), std::move(onLocked))
    {}

    TConfigDatabase SQLiteConnection;

    TControllerVersaoSistema VersaoSistema{SQLiteConnection};
    TControllerServico Servicos{SQLiteConnection};
    TControllerEstacao Estacoes{SQLiteConnection};
    TControllerTemporizador Temporizadores{SQLiteConnection};
    TControllerHorario Horarios{SQLiteConnection};
    TControllerHorarioExecucao Execucoes{SQLiteConnection};
    TControllerArquivo Arquivos{SQLiteConnection};
    TControllerArquivoParte Partes{SQLiteConnection};
};
