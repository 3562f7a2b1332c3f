#pragma once

#include "erp/foundation/Container.h"
#include "erp/foundation/config/ConfigDatabase.h"
#include "platform/firebird/Server.h"

/// What identifies a station.
struct TChaveEstacao {
    QString Contrato;
    int Filial = 0;
    int Plataforma = 0;

    bool operator==(const TChaveEstacao&) const = default;
    bool operator<(const TChaveEstacao& other) const
    {
        return std::tie(Contrato, Filial, Plataforma) < std::tie(other.Contrato, other.Filial, other.Plataforma);
    }

    /// The condition on the three columns, and its parameters.
    static inline const QString Condition = "CONTRATO = :CONTRATO and FILIAL = :FILIAL and PLATAFORMA = :PLATAFORMA";
    TSqlParams Params() const { return {{"CONTRATO", Contrato}, {"FILIAL", Filial}, {"PLATAFORMA", Plataforma}}; }
};

/// One row of ESTACAO: the Firebird database of one contract and branch on one backup platform, with the
/// credentials to open it and one switch ("S" or "N") for each program that may serve it.
struct TModelEstacao {
    QString Contrato = {};   ///< eight characters; the last four are the contract's year
    int Filial = 0;          ///< 1 is the head office
    int Plataforma = 0;      ///< 0 and 1: our own cloud storage; from 2 on an outside platform
    int Divisao = 0;         ///< the size of a backup's parts, in MB
    QString ArquivoFDB = {}; ///< a path on the database's server
    QString DiretorioBKP = {};
    QString DiretorioNVM = {}; ///< the cloud folder of an outside platform
    QString Situacao = {};     ///< "A" active, "I" inactive
    QString Mac = {};
    QString Maquina = {}; ///< the Firebird server
    QString IpLocal = {};
    QString Usuario = {};
    QString Senha = {}; ///< in the clear here, protected in the table
    int Porta = 0;
    QString Business = {};      ///< switch of corvane
    QString Ecommerce = {};     ///< switch of vendora
    QString ChequeReceber = {}; ///< switch of tallyrun
    QString Integrador = {};    ///< the same column as WebServiceLantix
    QString DatasnapServidor = {};
    int DatasnapPorta = 0;
    int ReservaHD = 0;          ///< percent of the disk that must be free before a backup
    QString TorvaleIP = {};     ///< switch of the external-address report
    int ExcluirApos = 0;        ///< days until an uploaded archive is deleted here
    QString Representante = {}; ///< switch of agentor
    QString ServidorRepresentante = {};
    int PortaRepresentante = 0;
    int AzureDias = 0;  ///< cloud backups younger than this stay
    int AzureTotal = 0; ///< at least this many cloud backups stay
    QString WebServiceLantix = {};
    QString ServidorWebServiceLantix = {};
    int PortaWebServiceLantix = 0;
    int IntegradorMalote = 0; ///< rows in one batch of tallyrun
    QString DEPS = {};        ///< switch of gaugeline

    bool operator==(const TModelEstacao&) const = default;

    TChaveEstacao Chave() const { return {Contrato, Filial, Plataforma}; }
    QString ToString() const;

    bool isPlataformaTorvaleHQBird() const { return Plataforma < 2; }
    /// We make and pack the backup ourselves.
    bool isPlataformaGeraFBKeZIP() const { return Plataforma == 1; }
    bool isSituacaoAtiva() const { return Situacao == "A"; }
    bool isTorvaleBusiness() const { return Business == "S"; }
    bool isTorvaleEcommerce() const { return Ecommerce == "S"; }
    bool isTorvaleIP() const { return TorvaleIP == "S"; }
    bool isTorvaleChequeReceber() const { return ChequeReceber == "S"; }
    bool isTorvaleIntegrador() const { return Integrador == "S"; }
    bool isTorvaleDEPS() const { return DEPS == "S"; }
    bool isTorvaleWebServiceLantix() const { return WebServiceLantix == "S"; }
    bool isTorvaleRepresentante() const { return Representante == "S"; }

    TFirebirdServer getServidor(TFirebirdProtocol protocol = TFirebirdProtocol::TcpIp) const;
    QString getConexao() const { return getServidor().ConnectionText(ArquivoFDB); }
    /// The database's file name in upper case, without ".FDB". It names the backups and tells the edition.
    QString identificarSistema() const;
    int identificarSistemaPorCodigo() const;
    TContainer identificarContainerAzure() const;

    /// Where the parts of divided archives wait; ends with "/".
    QString diretorioFragmento() const;
    /// A size below 1 MB counts as 4.
    qint64 divisaoEmBytes() const;
    /// How many parts travel at once.
    int divisaoEmThreads() const;
};

/// The table ESTACAO. Lists come with the highest platform first. Reads raise; writes answer whether they
/// were stored.
class TControllerEstacao {
public:
    explicit TControllerEstacao(const TConfigDatabase& database) : FDatabase(database) {}

    int totalRegistroPorID(const TChaveEstacao& chave) const;
    QList<TModelEstacao> listagemAtivas() const;
    QList<TModelEstacao> listagem() const;
    std::optional<TModelEstacao> buscar(const TChaveEstacao& chave) const;

    /// Neither of these stores the password: a new station follows the administrator's setting.
    [[nodiscard]] bool inserir(const TModelEstacao& estacao) const;
    [[nodiscard]] bool alterar(const TModelEstacao& antes, const TModelEstacao& depois) const;
    [[nodiscard]] bool inativarEstacao(const TModelEstacao& estacao) const;
    /// The row alone, without those of other tables that belong to it.
    [[nodiscard]] bool excluir(const TChaveEstacao& chave) const;

    /// From a row with the columns of ESTACAO. A password that cannot be unprotected is reported and left
    /// empty, so that the other stations are still served.
    TModelEstacao preencherEstacao(const QSqlRecord& row) const;

private:
    QList<TModelEstacao> List(const QString& where, const TSqlParams& params = {}) const;
    /// A station of SYSDBA without a password of its own follows the setting.
    QString PasswordOf(const QString& user, const QString& stored) const;
    bool IsCopyOfOldSetting(const QString& stored) const;

    const TConfigDatabase& FDatabase;
};
