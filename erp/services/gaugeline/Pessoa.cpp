#include "erp/services/gaugeline/Pessoa.h"

#include "erp/foundation/CodeList.h"
#include "erp/foundation/Lookup.h"
#include "erp/foundation/json/JsonDTO.h"
#include "platform/rtl/Format.h"

namespace {

using enum TDepsEnumAcao;

QString Filter(const TDepsParametro& parametro)
{
    if (!parametro.GetCliente().isEmpty())
        return "where COL_TIP = :TIP and COL_INF = " + AnyWidth("INF");
    if (parametro.Acao == PessoaCliente && !parametro.ClienteIN.isEmpty())
        return "where " + InCodes("COL_COD", parametro.ClienteIN);
    if (parametro.Acao == PessoaRepresentante && !parametro.RepresentanteIN.isEmpty())
        return "where " + InCodes("COL_COD", parametro.RepresentanteIN);
    return {};
}

QString DayMonthYear(const TFirebirdField& date)
{
    return date.AsDate().toString(u"dd/MM/yyyy");
}

TDepsPessoaDTO ReadPessoa(const TFirebirdRow& row, const TDepsParametro& parametro)
{
    if (parametro.Acao != PessoaCliente && parametro.Acao != PessoaRepresentante)
        throw Exception("Tipo de relacionamento não informado para integração.");
    const auto text = [&](const QString& column) { return row[column].AsString(); };

    TDepsPessoaDTO item;
    item.documento = text("COL_INF");
    item.endereco = {.bairro = text("COL_BAI"),
                     .cep = text("COL_CEP"),
                     .cidade = text("MUN_NOM"),
                     .complemento = text("COL_CPL"),
                     .numero = text("COL_NRO"),
                     .rua = text("COL_END"),
                     .uf = text("MUN_EST")};
    item.informacoesCadastrais.append({parametro.Origem});
    item.nomeOrigem = parametro.Origem;
    item.tipoRelacionamento = parametro.Acao == PessoaCliente ? "C" : "R";
    item.pessoa.codigoSistemaGestao = text("COL_COD");
    item.pessoa.dataClienteDesde = DayMonthYear(row["CLH_DTI"]);
    if (text("COL_TIP") == "CPF") {
        item.tipo = "F";
        item.pessoa.nome = text("COL_RAZ");
        item.pessoa.dataNascimento = DayMonthYear(row["COL_DTI"]);
        item.pessoa.rg = text("COL_INE");
    } else {
        item.tipo = "J";
        item.pessoa.nome = text("COL_NMF");
        item.pessoa.razaoSocial = text("COL_RAZ");
        item.pessoa.inscricaoEstadual = text("COL_INE");
    }
    return item;
}

} // namespace

TFirebirdRows TDAOPessoa::Select(TFirebirdConnection& erp, const TDepsParametro& parametro)
{
    return erp.Open(
        "select COL_TIP, COL_INF, COL_COD, COL_RAZ, COL_NMF, COL_INE, COL_DTI, MUN_NOM, MUN_EST, COL_END, "
        "COL_BAI, COL_CEP, COL_NRO, COL_CPL, CLH_DTI from COLABORADOR left join MUNICIPIO on MUN_COD = COL_MUN "
        "left join CLIENTEHISTORICO on CLH_EMP = 1 and CLH_FIL = 1 and CLH_COL = COL_COD " +
            Filter(parametro),
        {{"TIP", parametro.IsCPF() ? "CPF" : "CNPJ"}, {"INF", LookupText(parametro.GetCliente())}});
}

QList<TDepsPessoaDTO> TDAOPessoa::Buscar(TFirebirdConnection& erp, const TDepsParametro& parametro)
{
    QList<TDepsPessoaDTO> pessoas;
    for (const TFirebirdRow row : Select(erp, parametro))
        pessoas << ReadPessoa(row, parametro);
    return pessoas;
}

QString TDAOPessoa::Ocorrencia(TFirebirdConnection& erp, const TDepsConsultaClienteResponseDTO& resposta)
{
    const QString& codigo = resposta.dadosCadastrais.codigoSistemaGestao;
    bool isNumber = false;
    const int colaborador = codigo.toInt(&isNumber);
    if (!isNumber)
        throw EConvertError(Format("Não foi possível gerar ocorrência. '%s' não é o código de um cliente.", codigo));
    erp.ExecSQL("insert into COLABORADOREMPRESAOCORRENCIA (CEO_EMP, CEO_COL, CEO_ORI, CEO_DTE, CEO_OBS, CEO_ABV, "
                "CEO_TIP, CEO_USU) values (1, :COL, 8, :DTE, :OBS, 'N', 3, 1)",
                {{"COL", colaborador}, {"DTE", QDate::currentDate()}, {"OBS", resposta.Resumo()}});
    return "Ocorrência gerada com sucesso.";
}

TDepsResultado TEndpointPessoa::Integracao(TFirebirdConnection& erp, const TDepsParametro& parametro)
{
    const QString quem = parametro.Acao == PessoaRepresentante ? "representante" : "cliente";
    const QByteArray json = AsJson(TDAOPessoa::Buscar(erp, parametro));
    const THttpResponse answer = FClient.DoRequestTorvale("POST", parametro.URL + "/api/integracao/pessoas", json);
    if (TUtilEndpoint::IsAccepted(answer))
        return {true, Format("Integração de %s efetuada com sucesso!", quem)};
    FClient.KeepMessage(json);
    FClient.KeepRefusal(answer);
    return {.Aceito = false,
            .Texto = Format("Erro ao integrar %s!\r%s", quem, StatusLine(answer)),
            .Passageiro = TUtilEndpoint::IsUnavailable(answer)};
}

TDepsConsultaClienteResponseDTO TEndpointPessoa::ConsultaDados(TFirebirdConnection& erp,
                                                               const TDepsParametro& parametro)
{
    const TDepsConsultaClienteRequestDTO request{
        .documento = parametro.GetCliente(), .nomeOrigem = parametro.Origem, .tipo = parametro.IsCPF() ? "F" : "J"};
    const THttpResponse answer =
        FClient.DoRequestTorvale("POST", parametro.URL + "/api/consultadados/clientes/v2", AsJson(request));
    if (!TUtilEndpoint::IsAccepted(answer))
        throw Exception("Erro ao realizar serviço de consulta do cliente!" + StatusLine(answer));
    const auto resposta = FromJson<TDepsConsultaClienteResponseDTO>(answer.Body);
    TDAOPessoa::Ocorrencia(erp, resposta);
    return resposta;
}
