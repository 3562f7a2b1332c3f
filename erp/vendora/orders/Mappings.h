#pragma once

// What a shop's statuses, payment forms and products are in the ERP.

#include "erp/vendora/orders/Integration.h"
#include "erp/vendora/values/Pedido.h"

/// An integration's rows of ECOMMERCESTATUS, as they were when this object was made.
class TDAOPedidoStatus {
public:
    explicit TDAOPedidoStatus(const TIntegration& integration);

    /// The statuses in which an order is imported, as "|3|7|".
    QString ControlarImportacao() const;
    bool IsImported(const QString& id) const { return Find(id).Imported; }
    bool HasRow(const QString& id) const { return Find(id).HasRow; }

    /// seErro and spErro for a status without a mapping.
    TStatusEcommerce ConverterParaORM(const QString& id) const { return Find(id).Status.StatusORM; }
    TSituacaoPedido ConverterParaSituacao(const QString& id) const { return Find(id).Status.SituacaoORM; }
    /// Sets both from the status's id.
    void Converter(TVOPedidoStatus& status) const;

    QString BuscarDescricao(const QString& id) const { return Find(id).Status.Descricao; }
    /// The id of the status with that description, in any case; empty without one.
    QString BuscarCodigoPorPlataforma(const QString& descricao) const;

private:
    struct TMapping {
        TVOPedidoStatus Status;
        bool Imported = false;
        bool HasRow = true;
    };

    const TMapping& Find(const QString& id) const;

    QList<TMapping> FMappings;
};

struct TDAOPagamento {
    /// 0 for a form without a mapping, and in a branch.
    static int ConverterFormaParaORM(const TIntegration& integration, const TVOPagamento& pagamento);
    /// Cash for one instalment; 1 when the ERP has no such condition.
    static int ConverterCondicaoParaORM(const TIntegration& integration, const TVOPagamento& pagamento);

    static int CondicaoAVista(const TIntegration& integration);
    static int CondicaoParcelada(const TIntegration& integration, int parcelas);
};

/// An item of an order with its product in the ERP.
struct TOrderLine : TVOPedidoItem {
    int Produto = 0;
    std::optional<int> Grade = {};
    /// The size's position, from 1.
    int Tamanho = 1;
};

struct TFoundItems {
    QList<TOrderLine> Lines;
    /// Without a link, or linked to a product that the ERP no longer has.
    QList<TVOPedidoItem> Unknown;

    /// Without any, it says that the order has no items.
    QString DescribeUnknown() const;
};

/// The position of the size with that name in a row that has the columns of GRADE.
std::optional<int> PositionInGrid(const TFirebirdRow& grid, const QString& nome);

struct TDAOEcommerceEstoque {
    /// By the shop's ids, of which 0 matches nothing.
    static TFoundItems BuscarItens(const TIntegration& integration, const QList<TVOPedidoItem>& items);
    /// The shop's id for a product's composed code followed by two digits for the size; 0 when there is none.
    static qint64 buscarIntegracaoPorCodigoCompostoEPosicaoGrade(const TIntegration& integration,
                                                                 const QString& codigo);
    /// The position of the size with that name in a product's grid.
    static std::optional<int> BuscarPosicaoTamanho(const TIntegration& integration, int produto, const QString& nome);
    /// The highest of the shop's ids that are linked; 0 without any.
    static qint64 UltimaInclusaoReferencia(const TIntegration& integration);
};
