#include "erp/vendora/values/Pedido.h"

#include "erp/foundation/Textos.h"
#include "erp/foundation/json/JsonReader.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

QDateTime ReadShortDate(const QString& text)
{
    return QDate::fromString(text, "d/M/yyyy").startOfDay(Qt::UTC);
}

QDate EmissionDay(const QString& text, QDateTime (*read)(const QString&))
{
    const QDate day = text.isEmpty() ? QDate::currentDate() : read(text).date();
    if (!day.isValid())
        throw EConvertError(Format("'%s' não é uma data válida", text));
    return day;
}

void SplitPhone(const QString& text, QString& areaCode, QString& number)
{
    const QString digits = SomenteNumeros(text);
    number = digits.mid(2);
    areaCode = number.isEmpty() ? QString() : digits.left(2);
}

} // namespace

QString TVOPedidoStatus::GetSituacaoAsString() const
{
    return SituacaoORM == spErro ? "X" : SituacaoPedidoCodes.Text(SituacaoORM);
}

void TVOEndereco::SetCep(const QString& text)
{
    Cep = SomenteNumeros(text);
}

void TVOEndereco::SetNumero(const QString& text)
{
    Numero = text.toInt();
}

TVOEndereco TVOEndereco::Cut(const TTextWidths& widths) const
{
    TVOEndereco cut = *this;
    cut.Rua.truncate(widths.Rua);
    cut.Bairro.truncate(widths.Bairro);
    cut.Complemento.truncate(widths.Complemento);
    return cut;
}

void TVOCliente::SetDocumento(const QString& text)
{
    Documento = SomenteNumeros(text);
}

QString TVOCliente::GetTipoDocumento() const
{
    return !TipoDocumento.isEmpty() ? TipoDocumento : Documento.size() == 11 ? "CPF" : "CNPJ";
}

void TVOCliente::SetTelefoneDDD(const QString& text)
{
    SplitPhone(text, TelefoneDDD, Telefone);
}

void TVOCliente::SetCelularDDD(const QString& text)
{
    SplitPhone(text, CelularDDD, Celular);
}

TVOCliente TVOCliente::Cut(const TTextWidths& widths) const
{
    TVOCliente cut = *this;
    cut.Nome.truncate(widths.Nome);
    cut.Apelido.truncate(widths.Apelido);
    cut.Email.truncate(widths.Email);
    cut.Telefone.truncate(widths.Telefone);
    cut.Celular.truncate(widths.Telefone);
    for (TVOEndereco* endereco : {&cut.Endereco, &cut.Entrega, &cut.Cobranca})
        *endereco = endereco->Cut(widths);
    return cut;
}

QString TVOPedidoItem::Describe() const
{
    const bool hasCode = !ProdutoComposto.isEmpty() && ProdutoComposto != "0";
    return QString::number(Integracao) + (hasCode ? " (" + ProdutoComposto + ')' : QString());
}

void TVOPedido::SetEmissaoStrToDate(const QString& text)
{
    Emissao = EmissionDay(text, ReadShortDate);
}

void TVOPedido::SetEmissaoISO8601ToDate(const QString& text)
{
    Emissao = EmissionDay(text, ReadISO8601);
}

void TVOPedido::SetEmissaoUnixToDate(qint64 seconds)
{
    Emissao = QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC).date();
}

QDateTime ReadBuyerDate(const QString& text)
{
    if (const std::optional<qint64> seconds = TryStrToInt64(text))
        return QDateTime::fromSecsSinceEpoch(*seconds, Qt::UTC);
    return text.contains('/') ? ReadShortDate(text) : ReadISO8601(text);
}

Currency ReadAmount(const QString& text)
{
    const std::optional<Currency> amount = Currency::TryParse(text);
    if (!amount)
        throw EConvertError(Format("'%s' não é um valor válido", text));
    return *amount;
}

Currency FromCents(qint64 cents)
{
    return Currency::FromInteger(cents) / Currency::FromInteger(100);
}

Currency Percentual(Currency part, Currency whole)
{
    return whole == Currency() ? Currency() : part * Currency::FromInteger(100) / whole;
}

Currency PercentualComercial(Currency part, Currency whole)
{
    if (whole == Currency())
        return {};
    const qint64 dividend = (part * Currency::FromInteger(100 * Currency::Scale)).Scaled();
    const qint64 half = std::abs(whole.Scaled()) / 2;
    return Currency::FromScaled((dividend + (dividend < 0 ? -half : half)) / whole.Scaled());
}
