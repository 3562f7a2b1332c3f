#include "erp/foundation/models/ControleMovto.h"

#include "platform/rtl/DateTime.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>

namespace {

struct TSqlLiteral {
    QString operator()(int number) const { return QString::number(number); }
    QString operator()(double number) const { return QString::number(number, 'g', 15); }
    QString operator()(Currency amount) const { return amount.ToString(); }
    QString operator()(const QString& text) const { return QuotedStr(text); }
    QString operator()(const QDateTime& moment) const
    {
        if (ToDateTime(moment) <= 0)
            return "null";
        const bool wholeDay = moment.time().msecsSinceStartOfDay() < 1000;
        return QuotedStr(FormatDateTime(wholeDay ? "mm/dd/yyyy" : "mm/dd/yyyy hh:nn:ss", ToDateTime(moment)));
    }
    QString operator()(std::monostate) const { FailAssertion("A column without a value has no literal"); }
    QString operator()(TMarker) const { FailAssertion("A code that was not drawn has no literal"); }
};

[[noreturn]] void RaiseMissing(const QString& column)
{
    throw Exception("Não foi passado infomação para o Campo " + column + "! Favor Verificar! ");
}

QString RefusalText(const QString& message, const QString& statement)
{
    // The ERP's trigger explains a closed stock period in a sentence that is meant for the user.
    if (ContainsText(message, u"FECHAMENTO DE ESTOQUE"))
        return message.mid(std::max<qsizetype>(message.indexOf("O produto"), 0),
                           std::max<qsizetype>(message.indexOf("verificar!") + 1 - 12, 0));
    return "Erro ao gerar movimento, favor verificar! \r" + message + '\r' + statement;
}

/// The texts that `item` gives for the recorded slots.
QString ListRecorded(auto& all, const auto& item, const QString& separator = ", ")
{
    QStringList items;
    for (auto& slot : all) {
        if (slot.IsRecorded())
            items << item(slot);
    }
    return items.join(separator);
}

} // namespace

TControleMovto::TControleMovto(TFirebirdConnection& conexao, const char* tabela, const char* generator)
    : FConexao(conexao), FNomeTabela(tabela), FGenerator(generator)
{}

void TControleMovto::GeraLancto(TTipoMovto tipo)
{
    const QString statement = Statement(tipo);
    try {
        FConexao.Open(statement);
    } catch (const EFirebirdError& failure) {
        throw Exception(RefusalText(failure.Message(), statement), std::current_exception());
    }
}

void TControleMovto::Clear()
{
    for (TSlot& slot : FSlots)
        slot.Value = {};
    Where.clear();
}

QString TControleMovto::Statement(TTipoMovto tipo)
{
    if (tipo == tmInsert || tipo == tmUpdateInsert) {
        const QString insert = "INSERT INTO " + FNomeTabela + '(' + Campos() + ") VALUES (" + Valores() + ')';
        return tipo == tmInsert ? insert + ';' : "UPDATE OR " + insert + " MATCHING (" + GetChaves() + ");";
    }
    Assert(!Trim(Where).isEmpty(), "An update or a delete without a condition would hit every row of " + FNomeTabela);
    const QString start =
        tipo == tmUpdate ? "Update " + FNomeTabela + " set " + CamposValores() : "Delete from " + FNomeTabela;
    return start + " where " + TraduzWhere() + ';';
}

QString TControleMovto::Campos() const
{
    return ListRecorded(FSlots, [](const TSlot& slot) { return QString(slot.Column); });
}

QString TControleMovto::Valores()
{
    return ListRecorded(FSlots, [this](TSlot& slot) { return FormataValor(slot); });
}

QString TControleMovto::CamposValores()
{
    return ListRecorded(FSlots, [this](TSlot& slot) { return QString(slot.Column) + " = " + FormataValor(slot); });
}

QString TControleMovto::Diferente()
{
    const auto differs = [this](TSlot& slot) { return slot.Column + " is distinct from " + FormataValor(slot); };
    return '(' + ListRecorded(FSlots, differs, " or ") + ')';
}

QString TControleMovto::GetChaves() const
{
    QStringList keys;
    for (const TSlot& slot : FSlots) {
        if (slot.IsKey() && slot.IsRecorded())
            keys << slot.Column;
    }
    return keys.join(", ");
}

QString TControleMovto::FormataValor(TSlot& slot)
{
    if (!slot.IsRecorded())
        RaiseMissing(slot.Column);
    if (const TMarker* marker = std::get_if<TMarker>(&slot.Value))
        slot.Value = *marker == TMarker::GenId ? GeraGenId() : GeraMaxCodigoWhere(slot.Column, MontaWhere(slot));
    return std::visit(TSqlLiteral(), slot.Value);
}

QString TControleMovto::TraduzWhere()
{
    // Quoted texts are matched only to be stepped over, and what was put in is never looked at again.
    static const QRegularExpression token(R"('[^']*+'|:(\w+))");
    QString translated;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& match : token.globalMatch(Where)) {
        if (!match.hasCaptured(1))
            continue;
        const auto slot = std::find_if(FSlots.begin(), FSlots.end(),
                                       [&](const TSlot& each) { return match.captured(1) == each.Column; });
        if (slot == FSlots.end())
            RaiseMissing(match.captured(1));
        translated += Where.sliced(copied, match.capturedStart() - copied) + FormataValor(*slot);
        copied = match.capturedEnd();
    }
    return translated + Where.sliced(copied);
}

QString TControleMovto::MontaWhere(const TSlot& counted)
{
    QStringList terms;
    for (TSlot& slot : FSlots) {
        if (slot.IsKey() && &slot != &counted)
            terms << QString(slot.Column) + " = " + FormataValor(slot);
    }
    return terms.isEmpty() ? QString() : " where " + terms.join(" and ") + ' ';
}

int TControleMovto::GeraGenId() const
{
    return ReadCode("SELECT Gen_Id(" + FGenerator + ",1) as Codigo from RDB$DATABASE ", "GenId");
}

int TControleMovto::GeraMaxCodigoWhere(const QString& column, const QString& where) const
{
    return ReadCode("SELECT Coalesce(max(" + column + "),0)+1 as Codigo FROM " + FNomeTabela + where, "MaxCodigo");
}

int TControleMovto::ReadCode(const QString& sql, const QString& kind) const
{
    try {
        return FConexao.Open(sql).Row(0).Field(0).AsInteger();
    } catch (const EFirebirdError& failure) {
        throw Exception("Erro ao gerar " + kind + "! Favor Verificar! \r" + failure.Message(),
                        std::current_exception());
    }
}

QString CorrigeAcentoUpper(const QString& text)
{
    static const QString Accented = "àâêôûãõáéíóúàèìòùçü";
    QString upper = UpperCase(text);
    for (QChar& character : upper) {
        if (character.unicode() > 127 && Accented.contains(character))
            character = character.toUpper();
    }
    return Trim(upper);
}
