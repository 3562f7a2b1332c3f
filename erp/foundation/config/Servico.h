#pragma once

#include "erp/foundation/EnumSistema.h"
#include "erp/foundation/config/ConfigDatabase.h"

/// One row of SERVICO: a program with its switches ("S" or "N") and the version that it last reported.
/// The names of its process, service, log and installer all follow from `Descricao`.
struct TModelServico {
    int Codigo = 0;
    QString Descricao = {};
    QString Executar = "N";
    QString Atualizar = "N";
    QString Monitorar = "N";
    QString Servico = "N";
    int Versao = 0;

    bool isExecutar() const { return Executar == "S"; }
    bool isAtualizar() const { return Atualizar == "S"; }
    bool isMonitorar() const { return Monitorar == "S"; }
    bool isServico() const { return Servico == "S" || Is(TEnumSistema::TorvaleRepresentante); }
    bool Is(TEnumSistema sistema) const { return TryStringToEnumSistema(Descricao) == sistema; }

    QString DescricaoDownload() const;
    QString DescricaoProcesso() const;
    QString DescricaoServico() const;
    /// `diretorio` ends with its separator.
    QString DescricaoLog(const QString& diretorio) const;
    /// "vaultkeep_linux_v21.010.01.deb"
    QString DescricaoInstalar(int versaoAzure) const;
    QString ToString() const;
};

/// The name under which a program's service is started and stopped.
QString NomeServico(TEnumSistema sistema);

/// The central web service's list of programs, as far as the configuration database needs it.
class IListagemSistemas {
public:
    struct TEntry {
        int Codigo;
        QString Descricao;
        bool Servico;
    };

    virtual ~IListagemSistemas() = default;
    virtual QList<TEntry> ListarSistemas() = 0;
};

/// The table SERVICO. Reads raise; writes answer whether they were stored.
class TControllerServico {
public:
    explicit TControllerServico(const TConfigDatabase& database) : FDatabase(database) {}

    /// False for a program without a row.
    bool podeExecutar(TEnumSistema sistema) const;
    /// 0 for a program without a row.
    int buscarVersao(TEnumSistema sistema) const;
    QList<TModelServico> listagemMonitor() const;
    QList<TModelServico> listagemVezovuvo() const;
    /// Those that the central list named last.
    QList<TModelServico> listagemAtivos() const;

    /// Stores the three switches.
    [[nodiscard]] bool ControlarServico(const TModelServico& servico) const;
    /// Stores `Monitorar` only.
    [[nodiscard]] bool efetuarMonitoramento(const TModelServico& servico) const;
    /// Stores `Atualizar` only.
    [[nodiscard]] bool marcarAtualizacao(const TModelServico& servico) const;
    [[nodiscard]] bool atualizarVersaoServico(TEnumSistema sistema, const QString& versao) const;
    [[nodiscard]] bool inativarTodos() const;

    /// Makes exactly the listed programs active; their switches and versions stay, and a new one starts
    /// switched off. When the list cannot be had, that failure is raised and nothing has changed.
    [[nodiscard]] bool buscarVezovuvoAzure(IListagemSistemas& webService) const;

private:
    QVariant ColumnOf(TEnumSistema sistema, const QString& column) const;
    void inserirAtualizarSistemaAzure(const IListagemSistemas::TEntry& entry) const;

    const TConfigDatabase& FDatabase;
};
