#pragma once

// What holds for a station, whatever the window does: its defaults, its checks, and its way into the central web
// service and the configuration database.

#include "erp/foundation/DataModulo.h"
#include "erp/foundation/LogTorvale.h"
#include "erp/foundation/webservice/CentralService.h"

inline constexpr int HeadOffice = 1;
/// The platform of backups that another program makes.
inline constexpr int PlataformaTerceiros = 2;

/// The names of the platforms, by their numbers.
const QStringList& Plataformas();
TModelEstacao NovaEstacao(const TSettings& settings);

/// The database of the representatives' web application.
bool TemBancoRepresentante(const TModelEstacao& estacao);
/// The station of that database, which has a reduced editor.
bool IsEstacaoRepresentante(const TModelEstacao& estacao);

/// vaultkeep divides and uploads its backups from the backup folder.
bool HasOwnBackups(const TModelEstacao& estacao);
/// Makes the backup folder of an active station with backups of its own: without it none would ever be made, and only a
/// log would say so. Raises ESystemError.
void CriarDiretorioBackup(const TModelEstacao& estacao, const TSettings& settings);

/// Why a station cannot be saved.
struct TObjecao {
    enum class TCampo { Nenhum, ArquivoBanco, DiretorioBackup, DiretorioTerceiros };

    QString Mensagem;
    /// The path that is missing.
    TCampo Falta = TCampo::Nenhum;
};

/// `gravada` is the station as it is stored, and empty for a new one.
std::optional<TObjecao> VerificarEstacao(const TModelEstacao& estacao, const std::optional<TModelEstacao>& gravada);
/// The station of another database with the same backup folder, where nobody could tell whose backup is whose.
std::optional<TModelEstacao> OutraNoDiretorioBackup(const TFrmDM& dm, const TModelEstacao& estacao);

/// The central web service has answered, but not with "OK". The message is its own.
class ERegistroRecusado : public Exception {
public:
    using Exception::Exception;
};

/// Tells the central web service about stations; those that it never hears of pass without a call. For one thread,
/// which it blocks. Failures raise ERegistroRecusado or ENetError.
class TRegistroCentral {
public:
    TRegistroCentral(const TSettings& settings, const TTransferOptions& transfer, TLogTorvale& log);

    /// Answers the station with the state that the service keeps. An active one of another machine moves to this one.
    TModelEstacao Registrar(TModelEstacao estacao);
    void Remover(const TModelEstacao& estacao);

private:
    AzureEstacaoBackup MontarEstacaoBackup(const TModelEstacao& estacao) const;
    AzureEstacaoBackup Enviar(AzureEstacaoBackup registro);

    std::unique_ptr<servicowebSoap> FWebService;
    QString FToken;
    TLogTorvale& FLog;
};

/// Each of these is one transaction, and answers whether it was stored.
bool GravarEstacao(const TFrmDM& dm, const TModelEstacao& estacao, const std::optional<TModelEstacao>& gravada);
bool ExcluirEstacao(const TFrmDM& dm, const TChaveEstacao& chave);
/// Has watchpost keep running exactly those programs that some station needs, be it active or not.
bool AtualizarMonitoramento(const TFrmDM& dm);
