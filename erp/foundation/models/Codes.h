#pragma once

// The enumerations that several tables of the ERP share, and the codes under which they are stored.

#include "platform/rtl/Currency.h"

#include <QDateTime>

#include <variant>
#include <vector>

/// Stands for a code that is drawn when the statement is rendered.
enum class TMarker { GenId, MaxCodigo };

/// What a column of a table model holds. With the first alternative it is left out of all statements.
using TSlotValue = std::variant<std::monostate, int, double, Currency, QDateTime, QString, TMarker>;

/// The stored codes of an enumeration, which are numbers or texts. A value may have none.
template <class TEnum>
struct TCodeTable {
    using TCodes = std::vector<std::pair<TEnum, TSlotValue>>;

    TCodes Codes;
    /// What any other code means.
    TEnum Fallback;
    /// Codes that are written but mean the fallback when they are read.
    TCodes WriteOnly = {};

    /// Null for a value without a code.
    const TSlotValue* CodeOf(TEnum value) const
    {
        for (const TCodes* codes : {&Codes, &WriteOnly}) {
            for (const auto& [known, code] : *codes) {
                if (known == value)
                    return &code;
            }
        }
        return nullptr;
    }
    QString Text(TEnum value) const { return CodeOf(value) ? std::get<QString>(*CodeOf(value)) : QString(); }
    int Number(TEnum value) const { return CodeOf(value) ? std::get<int>(*CodeOf(value)) : 0; }

    std::optional<TEnum> Find(const TSlotValue& code) const
    {
        for (const auto& [value, known] : Codes) {
            if (known == code)
                return value;
        }
        return std::nullopt;
    }
    TEnum ValueOf(const TSlotValue& code) const { return Find(code).value_or(Fallback); }
};

enum class TTipoDoc { tdNFS, tdDOC };
using enum TTipoDoc;
inline const TCodeTable<TTipoDoc> TipoDocCodes{{{tdNFS, 1}, {tdDOC, 2}}, tdNFS};

enum class TConfirma { tcSim, tcNao };
using enum TConfirma;
inline const TCodeTable<TConfirma> ConfirmaCodes{{{tcSim, "S"}, {tcNao, "N"}}, tcNao};

enum class TTipoInscricao { tiCNPJ, tiCPF, tiEX, tiCEI, tiRUC };
using enum TTipoInscricao;
inline const TCodeTable<TTipoInscricao> TipoInscricaoCodes{
    {{tiCNPJ, "CNPJ"}, {tiCPF, "CPF"}, {tiEX, "EX"}, {tiCEI, "CEI"}, {tiRUC, "RUC"}}, tiCNPJ};

enum class TResponsavel { rsFafbrica, rsLoja, rsAmbas };
using enum TResponsavel;
inline const TCodeTable<TResponsavel> ResponsavelCodes{{{rsFafbrica, 1}, {rsLoja, 2}, {rsAmbas, 3}}, rsFafbrica};

enum class TSituacao { tsAtivo, tsInativo };
using enum TSituacao;
inline const TCodeTable<TSituacao> SituacaoCodes{{{tsAtivo, "A"}, {tsInativo, "I"}}, tsAtivo};

enum class TSituacaoMovto { tsmEntrada, tsmSaida, tsmCancelado };
using enum TSituacaoMovto;
inline const TCodeTable<TSituacaoMovto> SituacaoMovtoCodes{{{tsmEntrada, "E"}, {tsmSaida, "S"}, {tsmCancelado, "C"}},
                                                           tsmEntrada};

enum class TSituacaoFrete { sftPago, sftAPagar };
using enum TSituacaoFrete;
inline const TCodeTable<TSituacaoFrete> SituacaoFreteCodes{{{sftPago, 1}, {sftAPagar, 2}}, sftPago};

enum class TTipoColaborador {
    tcNenhum,
    tcColaborador,
    tcCliente,
    tcFornecedor,
    tcProdutor,
    tcRepresentante,
    tcTransportador
};
using enum TTipoColaborador;
inline const TCodeTable<TTipoColaborador> TipoColaboradorCodes{
    {{tcNenhum, std::monostate()}, {tcColaborador, 1}, {tcCliente, 2}, {tcFornecedor, 3}, {tcProdutor, 4}},
    tcNenhum,
    {{tcRepresentante, 0}, {tcTransportador, 0}}};

// The codes of these two differ from table to table.

enum class TStatusEcommerce {
    sePendente,
    seAprovado,
    seCancelado,
    seErro,
    seNaoRegistrado,
    seFechado,
    seImportadoCancelado,
    seImportado,
    seAprovadoParcial,
    seReprovado,
    seReprovadoCliente,
    seFaturado
};
using enum TStatusEcommerce;

enum class TTipoItemNF { tinfNormal, tinfValorDiferenciado, tinfCategoriaValor, tinfCategoriaQtde };
using enum TTipoItemNF;

QString ConfirmaToStr(TConfirma value);
/// Only "N" is no, whereas a column says yes only with "S".
TConfirma StrToConfirma(const QString& code);
QString SituacaoToStr(TSituacao value);
TSituacao StrToSituacao(const QString& code);
QString SituacaoMovtoToStr(TSituacaoMovto value);
TSituacaoMovto StrToSituacaoMovto(const QString& code);
QString TipoInscricaoToStr(TTipoInscricao value);
TTipoInscricao StrToTipoInscricao(const QString& code);
int TipoDocToInt(TTipoDoc value);
TTipoDoc IntToTipoDoc(int code);
/// By the ERP's numbers of roles, of which orders and movements know only the first four.
TTipoColaborador IntToTipoColaborador(int code);
