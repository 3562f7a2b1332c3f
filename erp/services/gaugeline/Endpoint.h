#pragma once

#include "erp/foundation/DiagnosticFiles.h"
#include "platform/net/HttpClient.h"

enum class TDepsEnumAcao {
    DEPSErro,
    PessoaCliente,
    PessoaRepresentante,
    TituloPagamento,
    TituloEstorno,
    TituloExclusao
};

/// What one call sends to the credit-analysis service, and where.
struct TDepsParametro {
    QString URL = {};
    /// The name under which the service knows this ERP.
    QString Origem = {};
    QString Contrato = {};
    /// Whose bills are read.
    int Empresa = 1;
    /// The CPF or CNPJ of one customer; only its digits count.
    QString Cliente = {};
    TDepsEnumAcao Acao = TDepsEnumAcao::DEPSErro;
    int CodigoReceber = 0;
    int CodigoBaixa = 0;
    int CodigoPedido = 0;
    // An empty list selects everything. To select nothing, a list holds the code 0.
    QList<qint64> TituloIN = {};
    QList<qint64> ClienteIN = {};
    QList<qint64> RepresentanteIN = {};
    QList<qint64> PedidoIN = {};

    QString GetCliente() const;
    /// Whether that customer is a natural person.
    bool IsCPF() const { return GetCliente().size() == 11; }
};

/// How an upload ended. A refusal by the service is no exception.
struct TDepsResultado {
    bool Aceito;
    /// For the log.
    QString Texto;
    /// The refusal is not about what was sent: the same may be accepted later.
    bool Passageiro = false;
};

/// The client of the credit-analysis service, with the folder in which a refused message and its answer are kept.
/// It serves one thread. A request that gets no answer raises ENetError.
class TUtilEndpoint {
public:
    TUtilEndpoint(const QString& home, TLogTorvale& log);

    void SetTimeout(std::chrono::milliseconds silence) { FThis.Options.Timeout = silence; }
    /// The answer, whatever its status.
    THttpResponse DoRequestTorvale(const QByteArray& method, const QString& url, const QByteArray& json);

    void KeepMessage(const QByteArray& json) const { FFiles.Write("JSON.txt", json); }
    void KeepRefusal(const THttpResponse& answer) const { FFiles.Write("ERRO.txt", answer.Body); }

    static bool IsAccepted(const THttpResponse& answer);
    /// The service was down or too busy to look at what was sent.
    static bool IsUnavailable(const THttpResponse& answer);

private:
    THttpClient FThis;
    TDiagnosticFiles FFiles;
};

/// "HTTP/1.1 500 Internal Server Error"
inline QString StatusLine(const THttpResponse& answer)
{
    return EHttpError(answer).Message();
}
