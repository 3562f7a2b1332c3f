#pragma once

#include "erp/vendora/adapters/nitro/CatalogRecords.h"
#include "erp/vendora/adapters/nitro/OrderRecords.h"
#include "platform/net/SoapClient.h"

namespace Nitro {

/// Where a store's service is.
struct TNitroAddress {
    /// The platform's own host, which names the actions wherever they are sent.
    QString Host = {};
    /// Empty for the platform's own endpoint.
    QString Url = {};
    /// The address is that of the service description, which names the real one.
    bool UseWSDL = false;
};

/// The client of one Nitro store. Its operations are called like member functions, each with the store's key first.
/// It serves one thread. A call that fails raises ENetError (ESoapFault with the platform's text).
class NitroecomPortType {
    TSoapClient FClient;

public:
    NitroecomPortType(const TNitroAddress& address, const TTransferOptions& transfer);

    TSoapOperation<bool(QString, setCategArray)> set_categoria{FClient, "set_categoria", "key", "categorias"};
    TSoapOperation<GetCategorias(QString, qint64, QString)> get_categoria{FClient, "get_categoria", "key", "empresa",
                                                                          "status"};
    TSoapOperation<GetCoresPadrao(QString)> get_cor_padrao{FClient, "get_cor_padrao", "key"};
    TSoapOperation<bool(QString, setVendArray)> set_vendedor{FClient, "set_vendedor", "key", "vendedores"};
    TSoapOperation<GetVendedores(QString, qint64, qint64)> get_vendedor{FClient, "get_vendedor", "key", "empresa",
                                                                        "filial"};
    TSoapOperation<GetCores(QString, qint64, QString)> get_cores{FClient, "get_cores", "key", "empresa", "status"};
    TSoapOperation<bool(QString, setProdArray)> set_produto{FClient, "set_produto", "key", "produtos"};
    TSoapOperation<bool(QString, imagemArray)> set_imagem{FClient, "set_imagem", "key", "imagem"};
    TSoapOperation<bool(QString, setimgcorArray)> set_imagem_cor{FClient, "set_imagem_cor", "key", "imagens"};
    TSoapOperation<GetImagens(QString, qint64, qint64, qint64)> get_imagem{FClient,   "get_imagem", "key",
                                                                           "empresa", "produto",    "cor"};
    TSoapOperation<bool(QString, cordefaultArray)> set_produto_cor_default{FClient, "set_produto_cor_default", "key",
                                                                           "cordefault"};
    TSoapOperation<bool(QString, corpadraocorArray)> set_corpadrao_cor{FClient, "set_corpadrao_cor", "key",
                                                                       "corpadrao"};
    TSoapOperation<GetProdutos(QString, qint64, qint64)> get_produto{FClient, "get_produto", "key", "empresa",
                                                                     "produto"};
    TSoapOperation<bool(QString, setFilialArray)> set_filial{FClient, "set_filial", "key", "filiais"};
    TSoapOperation<GetFiliais(QString, qint64, qint64)> get_filial{FClient, "get_filial", "key", "empresa", "filial"};
    TSoapOperation<GetIdBanners(QString, bannerArray)> set_banner{FClient, "set_banner", "key", "banner"};
    TSoapOperation<GetBanners(QString, qint64, qint64, qint64)> get_banner{FClient,   "get_banner", "key",
                                                                           "empresa", "marca",      "codigo"};
    TSoapOperation<bool(QString, qint64, qint64, qint64)> delete_banner{FClient,   "delete_banner", "key",
                                                                        "empresa", "marca",         "codigo"};
    TSoapOperation<bool(QString, setMarcaArray)> set_marca{FClient, "set_marca", "key", "marcas"};
    TSoapOperation<GetProdutosList(QString, qint64, qint64, QString, qint64, qint64, qint64, qint64)> get_produto_list{
        FClient, "get_produto_list", "key", "empresa", "filial", "status", "categoria", "cor", "tamanho", "colecao"};
    TSoapOperation<GetMarcas(QString, qint64)> get_marca{FClient, "get_marca", "key", "empresa"};
    TSoapOperation<GetErros(QString, setestoqueArray)> set_estoque{FClient, "set_estoque", "key", "estoques"};
    TSoapOperation<GetColecoes(QString, qint64, QString)> get_colecao{FClient, "get_colecao", "key", "empresa",
                                                                      "status"};
    TSoapOperation<bool(QString, qint64, qint64, qint64, QString, QString)> set_acesso_fil_guia{
        FClient, "set_acesso_fil_guia", "key", "id_empresa", "id_filial", "id_cliente", "clf_status", "clf_guia"};
    TSoapOperation<bool(QString, setColecaoArray)> set_colecao{FClient, "set_colecao", "key", "colecoes"};
    TSoapOperation<GetReferencias(QString, qint64, qint64)> get_referencia{FClient, "get_referencia", "key",
                                                                           "id_empresa", "id_inclusao"};
    TSoapOperation<GetProcores(QString, qint64, qint64, qint64)> get_produto_cor{
        FClient, "get_produto_cor", "key", "id_empresa", "id_produto", "id_cor"};
    TSoapOperation<GetAcessos(QString, qint64, qint64, QString, QString, QString)> get_acesso_filial{
        FClient, "get_acesso_filial", "key", "id_empresa", "id_filial", "clf_status", "cli_tip", "cli_inf"};
    TSoapOperation<GetCliFiliais(QString, qint64, QString, QString)> get_acesso_cliente{
        FClient, "get_acesso_cliente", "key", "id_empresa", "cli_tip", "cli_inf"};
    TSoapOperation<bool(QString, qint64, qint64, qint64, QString)> set_acesso_filial{
        FClient, "set_acesso_filial", "key", "id_empresa", "id_filial", "id_cliente", "clf_status"};
    TSoapOperation<GetPedidos(QString, qint64, qint64, qint64, qint64, TNillableDate, TNillableDate, qint64)>
        get_pedido{FClient, "get_pedido", "key", "empresa", "filial", "idIni", "idFim", "dtIni", "dtfim", "status"};
    TSoapOperation<bool(QString, setPedidos)> set_pedido{FClient, "set_pedido", "key", "pedidos"};
    TSoapOperation<GetClientes(QString, QString, QString)> get_cliente{FClient, "get_cliente", "key", "tip", "inf"};
    TSoapOperation<GetCentros(QString, qint64)> get_centros{FClient, "get_centros", "key", "centro"};
    TSoapOperation<bool(QString)> get_teste{FClient, "get_teste", "key"};
};

} // namespace Nitro
