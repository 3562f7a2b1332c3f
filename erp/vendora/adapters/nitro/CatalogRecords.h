#pragma once

// The catalogue: products and what describes them, branches, sellers and banners.

#include "erp/vendora/adapters/nitro/Wrapper.h"

namespace Nitro {

struct categoria {
    qint64 codigo = 0;
    QString nome = {}, status = {};
    qint64 ordem = 0;

    SOAP_RECORD(categoria, codigo, nome, status, ordem)
};

struct setCateg {
    qint64 idEmpresa = 0;
    QList<Nitro::categoria> categoria = {};

    SOAP_RECORD(setCateg, idEmpresa, categoria)
};
NITRO_WRAPPER(setCategArray, QList<setCateg>, categorias)
NITRO_WRAPPER(getListCategoria, QList<Nitro::categoria>, categoria)
NITRO_WRAPPER(GetCategorias, getListCategoria, categorias)

struct corpadrao {
    qint64 codigo = 0;
    QString nome = {}, imagem = {};

    SOAP_RECORD(corpadrao, codigo, nome, imagem)
};
NITRO_WRAPPER(ListCoresPadrao, QList<corpadrao>, cor)
NITRO_WRAPPER(GetCoresPadrao, ListCoresPadrao, cores)

struct vendedor {
    qint64 codigo = 0;
    QString nome = {}, status = {};

    SOAP_RECORD(vendedor, codigo, nome, status)
};

struct setVend {
    qint64 idEmpresa = 0, idFilial = 0;
    QList<Nitro::vendedor> vendedor = {};

    SOAP_RECORD(setVend, idEmpresa, idFilial, vendedor)
};
NITRO_WRAPPER(setVendArray, QList<setVend>, vendedores)

struct getvendedor {
    qint64 codigo = 0;
    QString nome = {}, status = {};
    qint64 filial = 0;

    SOAP_RECORD(getvendedor, codigo, nome, status, filial)
};
NITRO_WRAPPER(getListVendedor, QList<getvendedor>, vendedor)
NITRO_WRAPPER(GetVendedores, getListVendedor, vendedores)

struct cor {
    qint64 codigo = 0;
    QString nome = {};
    qint64 cor_padrao = 0;
    QString status = {};

    SOAP_RECORD(cor, codigo, nome, cor_padrao, status)
};
NITRO_WRAPPER(ListCores, QList<Nitro::cor>, cor)
NITRO_WRAPPER(GetCores, ListCores, cores)

struct tamanho {
    qint64 tamPosicao = 0;
    QString tamNome = {}, refStatus = {};
    qint64 prevenda = 0, refSku = 0;

    SOAP_RECORD(tamanho, tamPosicao, tamNome, refStatus, prevenda, refSku)
};
NITRO_WRAPPER(tamanhosArray, QList<Nitro::tamanho>, tamanho)

struct corprod {
    qint64 idCor = 0;
    QString corNome = {};
    tamanhosArray tamanhos = {};

    SOAP_RECORD(corprod, idCor, corNome, tamanhos)
};
NITRO_WRAPPER(coresprodArray, QList<corprod>, cor)

struct produto {
    qint64 id = 0;
    QString proCodigo = {}, proNome = {}, proDescricao = {}, proCompos = {};
    TXSDecimal proPeso = {};
    QString proStatus = {};
    qint64 idCategoria = 0;
    QString proDestaque = {};
    qint64 tamGrade = 0, idColecao = 0;
    QString colDescricao = {}, proPreVenda = {}, proNoStock = {};
    coresprodArray cores = {};

    SOAP_RECORD(produto, id, proCodigo, proNome, proDescricao, proCompos, proPeso, proStatus, idCategoria, proDestaque,
                tamGrade, idColecao, colDescricao, proPreVenda, proNoStock, cores)
};

struct setProd {
    qint64 idEmpresa = 0;
    QList<Nitro::produto> produto = {};

    SOAP_RECORD(setProd, idEmpresa, produto)
};
NITRO_WRAPPER(setProdArray, QList<setProd>, produtos)

struct imagem {
    qint64 idEmpresa = 0, idProduto = 0, idCor = 0;
    QString imgStatus = {};
    qint64 ordem = 0;
    QByteArray baseCode = {};

    SOAP_RECORD(imagem, idEmpresa, idProduto, idCor, imgStatus, ordem, baseCode)
};
NITRO_WRAPPER(imagemArray, QList<Nitro::imagem>, imagem)

struct imgcor {
    qint64 ordem = 0;
    QByteArray baseCode = {};

    SOAP_RECORD(imgcor, ordem, baseCode)
};

struct setimgcor {
    qint64 idEmpresa = 0, idProduto = 0, idCor = 0;
    QList<imgcor> imagem = {};

    SOAP_RECORD(setimgcor, idEmpresa, idProduto, idCor, imagem)
};
NITRO_WRAPPER(setimgcorArray, QList<setimgcor>, imagens)

struct getimagem {
    QString proNome = {};
    qint64 idCor = 0;
    QString corNome = {}, imagem1 = {}, imagem2 = {}, imagem3 = {}, imagem4 = {}, imgStatus = {};

    SOAP_RECORD(getimagem, proNome, idCor, corNome, imagem1, imagem2, imagem3, imagem4, imgStatus)
};
NITRO_WRAPPER(ListImagens, QList<getimagem>, imagem)
NITRO_WRAPPER(GetImagens, ListImagens, imagens)

struct cordefault {
    qint64 idEmpresa = 0, idProduto = 0, idCor = 0;

    SOAP_RECORD(cordefault, idEmpresa, idProduto, idCor)
};
NITRO_WRAPPER(cordefaultArray, QList<Nitro::cordefault>, cordefault)

struct corpadraocor {
    qint64 idEmpresa = 0, idCor = 0, idCorPadrao = 0;

    SOAP_RECORD(corpadraocor, idEmpresa, idCor, idCorPadrao)
};
NITRO_WRAPPER(corpadraocorArray, QList<corpadraocor>, corpadrao)

struct gettamanhoprod {
    qint64 tamPosicao = 0;
    QString tamNome = {}, refStatus = {}, prevenda = {};

    SOAP_RECORD(gettamanhoprod, tamPosicao, tamNome, refStatus, prevenda)
};
NITRO_WRAPPER(getprodtamanhosArray, QList<gettamanhoprod>, tamanho)

struct getcorprod {
    qint64 idCor = 0;
    QString corNome = {};
    getprodtamanhosArray tamanhos = {};

    SOAP_RECORD(getcorprod, idCor, corNome, tamanhos)
};
NITRO_WRAPPER(getprodcoresArray, QList<getcorprod>, cor)

struct getproduto {
    qint64 id = 0;
    QString proCodigo = {}, proNome = {}, proDescricao = {}, proCompos = {};
    TXSDecimal proPeso = {};
    QString proStatus = {};
    qint64 idCategoria = 0;
    QString catDescricao = {};
    qint64 idColecao = 0;
    QString colDescricao = {};
    qint64 tamGrade = 0, id_cor_default = 0;
    QString proDestaque = {}, proPreVenda = {}, proNoStock = {};
    getprodcoresArray cores = {};

    SOAP_RECORD(getproduto, id, proCodigo, proNome, proDescricao, proCompos, proPeso, proStatus, idCategoria,
                catDescricao, idColecao, colDescricao, tamGrade, id_cor_default, proDestaque, proPreVenda, proNoStock,
                cores)
};
NITRO_WRAPPER(GetProdutos, QList<getproduto>, produto)

struct filial {
    qint64 codigo = 0;
    QString cfpCnpj = {}, fantasia = {}, endereco = {}, bairro = {}, cidade = {}, cep = {}, estado = {}, ddd = {},
            fone = {}, email = {}, atend = {}, status = {};
    qint64 idMarca = 0;
    QString marDesc = {};
    qint64 idCentro = 0;
    QString autFilial = {}, autCentro = {}, keychat = {};

    SOAP_RECORD(filial, codigo, cfpCnpj, fantasia, endereco, bairro, cidade, cep, estado, ddd, fone, email, atend,
                status, idMarca, marDesc, idCentro, autFilial, autCentro, keychat)
};

struct setFilial {
    qint64 idEmpresa = 0;
    QList<Nitro::filial> filial = {};

    SOAP_RECORD(setFilial, idEmpresa, filial)
};
NITRO_WRAPPER(setFilialArray, QList<setFilial>, filiais)

struct getfilial {
    qint64 codigo = 0;
    QString cfpCnpj = {}, fantasia = {}, endereco = {}, bairro = {}, cidade = {}, cep = {}, estado = {}, ddd = {},
            fone = {}, email = {}, atend = {}, status = {};
    qint64 idMarca = 0;
    QString marDesc = {};
    qint64 idCentro = 0;
    QString centroDesc = {}, autFilial = {}, autCentro = {}, keychat = {};

    SOAP_RECORD(getfilial, codigo, cfpCnpj, fantasia, endereco, bairro, cidade, cep, estado, ddd, fone, email, atend,
                status, idMarca, marDesc, idCentro, centroDesc, autFilial, autCentro, keychat)
};
NITRO_WRAPPER(getListFiliais, QList<getfilial>, filial)
NITRO_WRAPPER(GetFiliais, getListFiliais, filiais)

struct banner {
    qint64 idEmpresa = 0, idMarca = 0, codigo = 0;
    QString descricao = {}, url = {};
    QDate dtInicio = {}, dtFim = {};
    qint64 ordem = 0;
    QString status = {};
    QByteArray baseCode = {};

    SOAP_RECORD(banner, idEmpresa, idMarca, codigo, descricao, url, dtInicio, dtFim, ordem, status, baseCode)
};
NITRO_WRAPPER(bannerArray, QList<Nitro::banner>, banner)
NITRO_WRAPPER(getidbanner, qint64, codigo)
NITRO_WRAPPER(ListIdBanners, QList<getidbanner>, banner)
NITRO_WRAPPER(GetIdBanners, ListIdBanners, banners)

struct getbanner {
    qint64 codigo = 0;
    QString descricao = {}, url = {};
    QDate dtInicio = {}, dtFim = {};
    qint64 ordem = 0;
    QString status = {}, imagem = {};

    SOAP_RECORD(getbanner, codigo, descricao, url, dtInicio, dtFim, ordem, status, imagem)
};
NITRO_WRAPPER(ListBanners, QList<getbanner>, banner)
NITRO_WRAPPER(GetBanners, ListBanners, banners)

struct marca {
    qint64 codigo = 0;
    QString marDesc = {};

    SOAP_RECORD(marca, codigo, marDesc)
};

struct setMarca {
    qint64 idEmpresa = 0;
    QList<Nitro::marca> marca = {};

    SOAP_RECORD(setMarca, idEmpresa, marca)
};
NITRO_WRAPPER(setMarcaArray, QList<setMarca>, marcas)

struct getlistprodest {
    qint64 filial = 0, quantidade = 0;
    TXSDecimal valor = {}, promocao = {};

    SOAP_RECORD(getlistprodest, filial, quantidade, valor, promocao)
};
NITRO_WRAPPER(getlistprodestArray, QList<getlistprodest>, estoque)

struct getlistprodtam {
    QString nome = {};
    getlistprodestArray estoques = {};

    SOAP_RECORD(getlistprodtam, nome, estoques)
};
NITRO_WRAPPER(getlistprodtamArray, QList<getlistprodtam>, tamanho)

struct getlistprodcor {
    qint64 codigo = 0;
    QString nome = {};
    getlistprodtamArray tamanhos = {};

    SOAP_RECORD(getlistprodcor, codigo, nome, tamanhos)
};
NITRO_WRAPPER(getlistprodcorArray, QList<getlistprodcor>, cor)

struct listproduto {
    qint64 id = 0;
    QString codigo = {}, nome = {}, categoria = {};
    qint64 cor_default = 0;
    getlistprodcorArray cores = {};

    SOAP_RECORD(listproduto, id, codigo, nome, categoria, cor_default, cores)
};
NITRO_WRAPPER(ListProdutosPadrao, QList<listproduto>, produto)
NITRO_WRAPPER(GetProdutosList, ListProdutosPadrao, produtos)
NITRO_WRAPPER(getListMarca, QList<Nitro::marca>, marca)
NITRO_WRAPPER(GetMarcas, getListMarca, marcas)

struct colecao {
    qint64 codigo = 0;
    QString nome = {}, status = {};

    SOAP_RECORD(colecao, codigo, nome, status)
};
NITRO_WRAPPER(getListColecao, QList<Nitro::colecao>, colecao)
NITRO_WRAPPER(GetColecoes, getListColecao, colecoes)

struct setColecao {
    qint64 idEmpresa = 0;
    QList<Nitro::colecao> colecao = {};

    SOAP_RECORD(setColecao, idEmpresa, colecao)
};
NITRO_WRAPPER(setColecaoArray, QList<setColecao>, colecoes)

struct procor {
    qint64 codigo = 0;
    QString nome = {};

    SOAP_RECORD(procor, codigo, nome)
};
NITRO_WRAPPER(ListProcores, QList<Nitro::procor>, procor)
NITRO_WRAPPER(GetProcores, ListProcores, procores)

struct centro {
    qint64 codigo = 0;
    QString nome = {}, apelido = {};

    SOAP_RECORD(centro, codigo, nome, apelido)
};
NITRO_WRAPPER(ListCentros, QList<Nitro::centro>, centro)
NITRO_WRAPPER(GetCentros, ListCentros, centros)

} // namespace Nitro
