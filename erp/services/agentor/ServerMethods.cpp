#include "erp/services/agentor/ServerMethods.h"

#include "erp/foundation/Lookup.h"
#include "erp/services/agentor/Conexao.h"
#include "erp/services/agentor/Upload.h"
#include "erp/services/agentor/Usuario.h"
#include "platform/rtl/DateTime.h"
#include "platform/rtl/Format.h"

namespace {

using enum TRestInput::TType;

/// The output `Erro` of a piece of work: empty, or the message of its failure.
QString ErroOf(const std::function<void()>& work)
{
    try {
        work();
        return {};
    } catch (const std::exception& failure) {
        return ExceptionMessage(failure);
    }
}

TFirebirdConnection& Required(TFirebirdConnection* erp)
{
    if (!erp)
        throw Exception("Sem conexão com o Lantix: o serviço está desativado ou não tem estação.");
    return *erp;
}

TRestColumn RestColumn(const TFirebirdColumn& column)
{
    using TType = TRestColumn::TType;
    if (column.Decimals > 0)
        return {column.Name, TType::Decimal, column.Decimals};
    switch (column.Declared) {
    case TFirebirdDeclared::SmallInt: return {column.Name, TType::SmallInt};
    case TFirebirdDeclared::Integer: return {column.Name, TType::Integer};
    case TFirebirdDeclared::BigInt: return {column.Name, TType::BigInt};
    case TFirebirdDeclared::Char: return {column.Name, TType::Char, column.Length};
    case TFirebirdDeclared::VarChar: return {column.Name, TType::VarChar, column.Length};
    case TFirebirdDeclared::Other: break;
    }
    if (column.Type == TFirebirdType::Float)
        return {column.Name, TType::Double};
    // The app knows neither blobs nor dates.
    return {column.Name, TType::VarChar, std::numeric_limits<qint16>::max()};
}

void AddErroAndTable(TRestResult& result, const QString& erro, const std::optional<TFirebirdRows>& rows)
{
    result.AddText(erro);
    if (!rows)
        return result.AddNull();
    TRestTable table{.Columns = {}, .RowCount = rows->GetRecordCount(), .Value = [&](qint64 row, qsizetype column) {
                         const TFirebirdField field = rows->Row(row).Field(column);
                         return field.IsNull() ? std::nullopt : std::optional(field.AsString());
                     }};
    for (const TFirebirdColumn& column : rows->GetColumns())
        table.Columns << RestColumn(column);
    result.AddTable(table);
}

TFirebirdParams ParamsOf(const QList<TRestInput>& inputs, const QVariantList& values)
{
    TFirebirdParams params;
    for (qsizetype index = 0; index < inputs.size(); ++index)
        params.append(
            {inputs[index].Name, inputs[index].Type == Text ? LookupText(values[index].toString()) : values[index]});
    return params;
}

QList<TRestMethod> DiagnosticMethods()
{
    const auto echo = [](TRestCall& call) { call.Result.AddText(call.Inputs[0].toString()); };
    const auto reverse = [](TRestCall& call) {
        std::u32string text = call.Inputs[0].toString().toStdU32String();
        std::reverse(text.begin(), text.end());
        call.Result.AddText("TorvaleAgentor --> \r" + QString::fromStdU32String(text));
    };
    const auto time = [](TRestCall& call) {
        call.Result.AddText("TorvaleAgentor executando em " + FormatDateTime("dd/mm/yyyy hh:nn:ss", Now()));
    };
    return {
        {"EchoString", {{"Value", Text}}, echo}, {"ReverseString", {{"Value", Text}}, reverse}, {"torvale", {}, time}};
}

struct TMarkerMethod {
    const char* Name;
    const char* Input;
    const char* Column;
};

constexpr TMarkerMethod MarkerMethods[] = {{"SetUltimaAtualizacaoProduto", "Uap", "RDS_UAP"},
                                           {"SetUltimaAtualizacaoColaborador", "Uac", "RDS_UAC"},
                                           {"SetUltimaAtualizacaoMovimento", "Uam", "RDS_UAM"},
                                           {"SetUltimaAtualizacaoPack", "Uat", "RDS_UAK"}};

} // namespace

TServerMethods1::TServerMethods1(TServiceFrame& frame, std::chrono::seconds patience)
    : FFrame(frame), FPatience(patience), FFiles(frame.GetSettings().GetHome(), frame.GetLog())
{}

QList<TRestMethod> TServerMethods1::Published()
{
    QList<TRestMethod> methods = DiagnosticMethods();
    for (const TQueryMethod& query : CatalogueMethods() + StockMethods() + HistoryMethods())
        methods.append({query.Name, query.Inputs, std::bind_front(&TServerMethods1::RunQuery, this, query)});
    for (const TMarkerMethod& marker : MarkerMethods)
        methods.append({marker.Name,
                        {{marker.Input}, {"Representante"}, {"DispositivoOrigem"}},
                        std::bind_front(&TServerMethods1::SetUltimaAtualizacao, this, marker.Column)});
    methods.append({"GetUsuario",
                    {{"Contrato", Text},
                     {"Usuario"},
                     {"Senha", Text},
                     {"VersaoApp", Text},
                     {"Registrar", Boolean},
                     {"DispositivoOrigem", Text}},
                    std::bind_front(&TServerMethods1::GetUsuario, this)});
    for (const char* name : {"SetPedido", "updatePedidoSwiftDelphi"})
        methods.append({name, {{"PedidoJson", JsonArray}}, std::bind_front(&TServerMethods1::SetPedido, this)});
    return methods;
}

TFirebirdConnection* TServerMethods1::Conectar(TRestCall& call) const
{
    // A worker thread belongs to one server, and ends with it.
    thread_local TWorkerConnection worker(FFrame);
    return worker.Conectar(call.Session);
}

void TServerMethods1::RunQuery(const TQueryMethod& method, TRestCall& call) const
{
    std::optional<TFirebirdRows> rows;
    const QString erro = ErroOf([&] {
        TFirebirdConnection& erp = Required(Conectar(call));
        TFirebirdParams params = ParamsOf(method.Inputs, call.Inputs);
        if (method.Prepare)
            method.Prepare(erp, params);
        rows = method.HighestCounter.isEmpty()
                   ? erp.Open(method.Sql, params)
                   : ReadChanges(erp, method.HighestCounter, method.Sql, params, FPatience).Rows;
    });
    if (!rows)
        FFrame.GetLog().Registra(method.Name + " --> " + erro);
    if (!rows && !method.ErrorFile.isEmpty())
        WriteErrorFile(method, call, erro);
    AddErroAndTable(call.Result, erro, rows);
}

void TServerMethods1::WriteErrorFile(const TQueryMethod& method, const TRestCall& call, const QString& erro) const
{
    QStringList lines{"ErroSQL: " + method.Name};
    for (qsizetype index = 0; index < method.Inputs.size(); ++index)
        lines << Format("       : %13s = %s", method.Inputs[index].Name, call.Inputs[index].toString());
    FFiles.WriteLines(method.ErrorFile, lines << "message: " + erro);
}

void TServerMethods1::SetUltimaAtualizacao(const QString& column, TRestCall& call) const
{
    TFirebirdConnection* erp = Conectar(call);
    call.Result.AddText(ErroOf([&] {
        Required(erp).ExecSQL("update REPRESENTANTEDISPOSITIVO set " + column + " = :COUNTER where " + OfTheDevice,
                              {{"COUNTER", call.Inputs[0]}, {"REP", call.Inputs[1]}, {"COD", call.Inputs[2]}});
    }));
}

void TServerMethods1::GetUsuario(TRestCall& call)
{
    const bool registrar = call.Inputs[4].toBool();
    TLoginRepresentante login({.Usuario = call.Inputs[1].toInt(),
                               .Senha = call.Inputs[2].toString(),
                               .VersaoApp = call.Inputs[3].toString(),
                               .Registrar = registrar,
                               .DispositivoOrigem = call.Inputs[5].toString()});
    std::optional<TFirebirdRows> rows;
    const QString erro = ErroOf([&] {
        TFirebirdConnection& erp = Required(Conectar(call));
        std::unique_lock turn(FBindingTurn, std::defer_lock);
        if (registrar)
            turn.lock();
        rows = login.Run(erp);
    });
    call.Result.AddInteger(int(login.GetCodErro()));
    AddErroAndTable(call.Result, rows ? login.GetErro() : erro, rows);
}

void TServerMethods1::SetPedido(TRestCall& call)
{
    TPedidoImportado pedido;
    const QString erro = ErroOf([&] {
        TPedidoUpload upload(Required(Conectar(call)), call.Inputs[0].toByteArray());
        const std::lock_guard turn(FUploadTurn);
        pedido = upload.Importar(FFiles);
    });
    call.Result.AddInteger(pedido.PED_SEQ);
    call.Result.AddDateTime(pedido.DataHoraImportacao);
    call.Result.AddText(erro);
}
