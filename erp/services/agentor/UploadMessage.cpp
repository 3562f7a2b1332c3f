#include "erp/services/agentor/UploadMessage.h"

#include "erp/foundation/Textos.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/JSON.h"
#include "platform/rtl/Text.h"

namespace {

constexpr int Paraguay = 168;
constexpr int PairsOfAnItem = 4 + SizeCount;

/// One key of the message with its value, which the app may send as a text or as a number.
class TPair {
public:
    TPair(const TJSONValue& key, const TJSONValue& value)
        : Key(JSONToString(key)), Text(value.IsString()   ? JSONToString(value)
                                       : value.IsNull()   ? QString()
                                       : value.IsDouble() ? FloatToStr(value.GetDouble())
                                                          : QString::fromLatin1(JSONToText(value))),
          FIsNumber(value.IsNumber())
    {}

    const QString Key;
    const QString Text;

    int Integer() const
    {
        bool valid = false;
        const int number = Text.toInt(&valid);
        if (!valid)
            Refuse("um número inteiro");
        return number;
    }

    /// A text has a comma before its decimals. One with a point is refused: "10.500" could be ten or ten thousand.
    Currency Amount() const
    {
        const std::optional<Currency> amount =
            FIsNumber || !Text.contains('.') ? Currency::TryParse(QString(Text).replace(',', '.')) : std::nullopt;
        if (!amount)
            Refuse("um valor com vírgula decimal");
        return *amount;
    }

    /// Year, month and day, with any character between them. Invalid for anything else.
    QDate Date() const { return {Text.mid(0, 4).toInt(), Text.mid(5, 2).toInt(), Text.mid(8, 2).toInt()}; }

private:
    [[noreturn]] void Refuse(const QString& wanted) const
    {
        throw EConvertError(Format("%s: '%s' não é %s", Key, Text, wanted));
    }

    const bool FIsNumber;
};

using TSetter = std::function<void(const TPair&)>;
using TSetters = QHash<QString, TSetter>;

TSetter AsText(TProperty<QString>& column)
{
    return [&column](const TPair& pair) { column = pair.Text; };
}

TSetter AsDigits(TProperty<QString>& column)
{
    return [&column](const TPair& pair) { column = SomenteNumeros(pair.Text); };
}

template <class TTarget>
TSetter AsInteger(TTarget& target)
{
    return [&target](const TPair& pair) { target = pair.Integer(); };
}

/// Anything but a number above 0 leaves the column unset.
TSetter AsPositive(TProperty<int>& column)
{
    return [&column](const TPair& pair) {
        if (const int number = pair.Text.toInt(); number > 0)
            column = number;
    };
}

template <class TTarget>
TSetter AsAmount(TTarget& target)
{
    return [&target](const TPair& pair) { target = pair.Amount(); };
}

TSetter AsDate(TProperty<QDateTime>& column)
{
    return [&column](const TPair& pair) { column = pair.Date(); };
}

TSetters PersonKeys(TColaborador& pessoa, QStringList& trace)
{
    const auto tipo = [&](const TPair& pair) {
        pessoa.Tipo = pair.Text == "CNPJ" ? tiCNPJ : pair.Text == "CPF" ? tiCPF : tiRUC;
        if (pessoa.Tipo != tiRUC)
            return;
        pessoa.Pais = Paraguay;
        trace << Format("Mudando país do RUC para --> %d", Paraguay);
    };
    return {{"CLI_TIP", tipo},
            {"CLI_INF", AsDigits(pessoa.Inscricao)},
            {"CLI_INE", AsText(pessoa.InscricaoEstadual)},
            {"CLI_INM", AsText(pessoa.InscricaoMunicipal)},
            {"CLI_RAZ", AsText(pessoa.RazaoSocial)},
            {"CLI_NMF", AsText(pessoa.NomeFantasia)},
            {"CLI_APE", AsText(pessoa.Apelido)},
            {"CLI_END", AsText(pessoa.Endereco)},
            {"CLI_CPL", AsText(pessoa.Complemento)},
            {"CLI_BAI", AsText(pessoa.Bairro)},
            {"CLI_NRO", AsPositive(pessoa.Numero)},
            {"CLI_ICM", AsText(pessoa.Contribuinte)},
            {"CLI_DDD", AsDigits(pessoa.DDD)},
            {"CLI_FON", AsDigits(pessoa.Fone)},
            {"CLI_DDC", AsDigits(pessoa.DDC)},
            {"CLI_CEL", AsDigits(pessoa.Celular)},
            {"CLI_CXP", AsText(pessoa.CaixaPostal)},
            {"CLI_MUN", AsInteger(pessoa.Municipio)},
            {"CLI_CEP", AsDigits(pessoa.Cep)},
            {"CLI_EMA", AsText(pessoa.Email)},
            {"CLI_WEB", AsText(pessoa.WebSite)},
            {"CLI_CON", AsText(pessoa.Contato)},
            {"CLI_DTI", AsDate(pessoa.DataNascFundacao)}};
}

TSetters CustomerKeys(TCliente& cliente)
{
    return {{"CLI_EEN", AsText(cliente.EntregaEndereco)},
            {"CLI_ECP", AsText(cliente.EntregaComplemento)},
            {"CLI_EBA", AsText(cliente.EntregaBairro)},
            {"CLI_ENU", AsPositive(cliente.EntregaNumero)},
            {"CLI_EMU", AsPositive(cliente.EntregaMunicipio)},
            {"CLI_ECE", AsDigits(cliente.EntregaCep)},
            {"CLI_CEN", AsText(cliente.CobrancaEndereco)},
            {"CLI_CCP", AsText(cliente.CobrancaComplemento)},
            {"CLI_CBA", AsText(cliente.CobrancaBairro)},
            {"CLI_CNU", AsPositive(cliente.CobrancaNumero)},
            {"CLI_CMU", AsPositive(cliente.CobrancaMunicipio)},
            {"CLI_CCE", AsDigits(cliente.CobrancaCep)},
            {"CLI_CPP", AsText(cliente.PracaPagamento)},
            {"CLI_OB1", AsText(cliente.Observacao1)},
            {"CLI_OB2", AsText(cliente.Observacao2)}};
}

TSetters OrderKeys(TPedido& pedido)
{
    const auto categoriaFiscal = [&](const TPair& pair) {
        pedido.CategoriaFiscal = pair.Text;
        if (!Trim(pair.Text).isEmpty())
            pedido.TipoItemNF = tinfCategoriaValor;
    };
    return {{"PED_COD", AsInteger(pedido.Integracao)},
            {"PED_PTA", AsInteger(pedido.Pauta)},
            {"PED_CDP", AsInteger(pedido.CondicaoPagto)},
            {"PED_FPA", AsInteger(pedido.FormaPagto)},
            {"PED_CGF", categoriaFiscal},
            {"PED_REP", AsInteger(pedido.Representante)},
            {"PED_DTE", AsDate(pedido.Emissao)},
            {"PED_DTP", AsDate(pedido.PrevisaoEntrega)},
            {"PED_PAC", AsAmount(pedido.PercAcrescimo)},
            {"PED_PDE", AsAmount(pedido.PercDesconto)},
            {"PED_PDA", AsAmount(pedido.PercDescontoAdicional)},
            {"PED_OB1", AsText(pedido.Obs1)},
            {"PED_OB2", AsText(pedido.Obs2)},
            {"PED_OB3", AsText(pedido.Obs3)},
            {"PED_OB4", AsText(pedido.Obs4)},
            {"PED_OB5", AsText(pedido.Obs5)},
            // As a plain text column, so that an empty one is not joined from the other five in the model's way.
            {"PED_OBS", AsText(pedido.Obs)},
            {"PED_ORI", [&](const TPair& pair) { pedido.Origem = TPedido::IntToOrigem(pair.Integer()); }},
            {"PED_RDS", AsInteger(pedido.RepDispositivo)},
            {"PED_PAK", AsText(pedido.PackUtilizado)}};
}

TSetters ItemKeys(TUploadItem& item)
{
    TSetters keys{{"PEI_PRO", AsInteger(item.Produto)},
                  {"PEI_GRD", AsInteger(item.Grade)},
                  {"PEI_PRU", AsAmount(item.ValorUnitario)},
                  {"PEI_QTD", AsAmount(item.Quantidade)}};
    for (int position = 1; position <= SizeCount; ++position)
        keys.insert(SizeColumn("PEI_Q", position), AsInteger(item.Qtde[size_t(position - 1)]));
    return keys;
}

/// Takes the pairs of a message in their order. The keys of the items repeat, so items are told apart by counting;
/// an incomplete one at the end is dropped.
class TMessageReader {
public:
    explicit TMessageReader(TUploadMessage& message) : FMessage(message), FSetters(ItemKeys(FItem))
    {
        FSetters.insert(PersonKeys(message.Colaborador, message.Trace));
        FSetters.insert(CustomerKeys(message.Cliente));
        FSetters.insert(OrderKeys(message.Pedido));
    }

    void Take(const TPair& pair)
    {
        FMessage.Trace << pair.Key + " : " + pair.Text;
        if (const auto setter = FSetters.constFind(pair.Key); setter != FSetters.cend())
            (*setter)(pair);
        FMessage.HasCliente |= pair.Key.startsWith("CLI");
        FMessage.HasPedido |= pair.Key.startsWith("PED");
        if (pair.Key.startsWith("PEI") && ++FItemPairs % PairsOfAnItem == 0)
            FMessage.Itens << std::exchange(FItem, {});
    }

private:
    TUploadMessage& FMessage;
    TUploadItem FItem;
    int FItemPairs = 0;
    TSetters FSetters;
};

} // namespace

TUploadMessage::TUploadMessage(TFirebirdConnection& erp, const QByteArray& json)
    : Colaborador(erp), Cliente(erp), Pedido(erp)
{
    const std::optional<TJSONDocument> document = ParseJSON(json);
    if (!document || !document->IsArray())
        throw EConvertError("O pedido não é uma lista em JSON.");
    // What is searched for must also be what is stored, or a repeated upload would not be recognised.
    Colaborador.Tipo = tiCNPJ;
    Pedido.Origem = TPedido::oriPedManual;

    TMessageReader reader(*this);
    int index = 0;
    for (const TJSONValue& element : document->GetArray()) {
        if (!element.IsObject())
            throw EConvertError(Format("O elemento %d do pedido não é um objeto.", index));
        Trace << Format("No elemento %d a quantidade de pares do objeto é = %d", index++, element.MemberCount());
        for (const auto& member : element.GetObject())
            reader.Take({member.name, member.value});
    }
}
