#include "erp/services/gaugeline/ConsultaCliente.h"

#include "platform/rtl/Text.h"

#include <cmath>

namespace {

QString WithComma(double number)
{
    return FloatToStr(number).replace('.', ',');
}

} // namespace

QString TDepsConsultaClienteResponseDTO::Resumo() const
{
    const TResultadoAnalise& analise = resultadoAnalise;
    const TMetricas::TContasReceber& contas = detalhamentoMetricas.contasReceber;
    const QStringList lines{"Dados Cadastrais",
                            "   Situação da empresa " + dadosCadastrais.situacaoCadastralCNPJ,
                            "   Regime tributário   " + dadosCadastrais.regimeTributario,
                            "Resultado Análise",
                            "   Politica                          " + analise.politica,
                            "   Classificação                     " + analise.classificacao,
                            "   Data validade análise             " + analise.dataValidadeAnalise,
                            "   Risco                             " + analise.risco,
                            "   Limite disponível                 " + WithComma(analise.limiteDisponivel),
                            "   Percentual positivo               " + WithComma(analise.percentualPositivo),
                            "   Percentual negativo               " + WithComma(std::round(analise.percentualNegativo)),
                            "   Qtde títulos vencidos             " + analise.quantidadeTitulosVencidos,
                            "   Data validade títulos mais antigo " + analise.dataDeVencimentoDoTituloMaisAntigo,
                            "   Valor total títulos vencidos      " + WithComma(analise.valorTotalTitulosVencidos),
                            "Bloqueios",
                            "   Total bloqueios " + bloqueios.totalBloqueios,
                            "Contas Receber",
                            "   Títulos pagos      " + contas.titulosPagos,
                            "   Títulos vencidos   " + contas.titulosVencidos,
                            "   Títulos à vencer   " + contas.titulosAVencer,
                            "   Prazo médio        " + contas.prazoMedio,
                            "   Maior compra       " + contas.maiorCompra,
                            "   Última compra      " + contas.ultimaCompra,
                            "   Data última compra " + contas.dataUltimaCompra};
    return lines.join(CrLf);
}
