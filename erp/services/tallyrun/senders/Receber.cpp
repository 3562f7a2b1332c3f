#include "erp/services/tallyrun/senders/Receber.h"

#include "erp/foundation/CodeList.h"
#include "erp/foundation/json/JsonDTO.h"
#include "erp/services/tallyrun/Ambiente.h"
#include "erp/services/tallyrun/MovimentoCloud.h"
#include "erp/services/tallyrun/Slack.h"
#include "erp/services/tallyrun/senders/Keys.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

const TBatchRoute Route{"receber", "Receber", "Erro na atualização do receber!"};
const QString DeleteFailure = "Erro ao deletar o cheque do receber!";

/// The API's list of a branch's receivables.
struct TReceberRoot {
    struct TListed {
        qint64 REC_GUID = 0;

        JSON_MESSAGE(REC_GUID)
    };

    std::optional<QList<TListed>> receber;

    JSON_MESSAGE(receber)
};

enum class TCheques { InTheRows, None };

QByteArray ReceberJson(const TFirebirdRows& rows, const TRowMembers::TColumnOf& columnOf, TCheques cheques)
{
    const TRowMembers receber(Keys::Receber, rows, columnOf);
    std::optional<TRowMembers> cheque;
    if (cheques == TCheques::InTheRows)
        cheque.emplace(Keys::Cheque, rows);
    return RootJson(Route.Rota, AllRows(rows), [&](TJsonWriter& json, const TFirebirdRow& row) {
        WriteListTwice(json, "CHEQUE", "cheque", [&] {
            if (cheque && row["CHQ_COD"].AsInt64() != 0)
                cheque->WriteObjects(json, {row});
            else
                Keys::Cheque.WriteEmpty(json);
        });
        receber.Write(json, row);
    });
}

// Of two columns with one name the first counts: where RECEBER has its own, that is sent and not the alias.

const TOutboxEntity OfHeadOffice{
    .Route = Route,
    .Table = "RECEBER",
    .GuidColumn = "REC_GUID",
    .Columns = "RECEBER.*, CHEQUE.*, COL_REC.COL_TIP as REC_TPC, COL_REC.COL_INF as REC_INF, COL_REC.COL_RAZ, "
               "COL_CHQ.COL_TIP as COL_CHQ_TIP, COL_CHQ.COL_INF as COL_CHQ_INF, COL_CHQ.COL_RAZ as COL_CHQ_RAZ, "
               "REC_GUID as CHQ_GUID",
    .Joins = "left join COLABORADOR COL_REC on COL_REC.COL_COD = REC_COL "
             "left join CHEQUEOCORRENCIA on OCH_EMP = REC_EMP and OCH_COD = REC_INT "
             "left join CHEQUE on CHQ_EMP = OCH_EMP and CHQ_COD = OCH_CHQ "
             "left join COLABORADOR COL_CHQ on COL_CHQ.COL_COD = CHQ_COL",
    .Body = [](const TFirebirdRows& rows) {
        return ReceberJson(rows, TRowMembers::OfStation(true), TCheques::InTheRows);
    }};

const TOutboxEntity OfBranch{
    .Route = Route,
    .Table = "RECEBER",
    .GuidColumn = "REC_GUID",
    .Columns =
        "RECEBER.*, coalesce(REC_FIO, (select PRS_COD from PROPSISTEMA)) as REC_FIL, CLI_RAZ as COL_RAZ, MOV_GUID, "
        "'0' as REC_FBTO, REC_COD as REC_PAR",
    .Joins = "left join CLIENTE on CLI_TIP = REC_TPC and REC_INF = CLI_INF "
             "left join MOVIMENTO on MOV_DTF = REC_DTA and MOV_PEF = REC_PER and MOV_MCF = REC_MCX and MOV_MOT = 1 "
             "and MOV_SIT <> 'C'",
    .Body = [](const TFirebirdRows& rows) { return ReceberJson(rows, TRowMembers::OfStation(false), TCheques::None); }};

QList<qint64> ReadGuids(const QString& list)
{
    QList<qint64> guids;
    for (const QString& item : list.split(',')) {
        const std::optional<qint64> guid = TryStrToInt64(item);
        if (!guid)
            throw EConvertError(Format("'%s' não é um Guid.", item));
        guids << *guid;
    }
    return guids;
}

} // namespace

bool TTorvaleApiReceber::Post(int quantidade) const
{
    return PostOutbox(FRun.IsMatriz() ? OfHeadOffice : OfBranch, quantidade);
}

void TTorvaleApiReceber::Reenvia() const
{
    if (!MayServe())
        return;
    const TFirebirdRows sent =
        FRun.Conexao.Open("select REC_GUID, REC_INF from RECEBER inner join MOVIMENTOCLOUD on MVC_GUID = REC_GUID "
                          "where REC_FIO = :FILIAL and MVC_IDMG is not null",
                          {{"FILIAL", FRun.Filial}});
    const QSet<qint64> arrived = GuidsInTheCloud();

    QString report;
    try {
        for (const TFirebirdRow row : sent) {
            const qint64 guid = row.Field(0).AsInt64();
            if (arrived.contains(guid))
                continue;
            TUpdateMovimentoCloud(FRun).UpdateRemoveIDMongo(guid);
            report += Format("Inscrição: %s - Guid: %d\\n", row.Field(1).AsString(), guid);
        }
    } catch (const Exception& failure) {
        return Report("Erro no update", failure.Message());
    }
    if (!report.isEmpty())
        Report("Títulos não enviados on-line", report);
}

QSet<qint64> TTorvaleApiReceber::GuidsInTheCloud() const
{
    TMethodTable listing(FRun, "manutencao/receber");
    listing.Filtro = QString::number(FRun.Filial);
    const auto answer = FromJson<TReceberRoot>(listing.Get().toUtf8());
    // To take it as empty would queue every receivable again.
    if (!answer.receber)
        throw EConvertError("A resposta de manutencao/receber não traz a lista \"receber\".");
    QSet<qint64> guids;
    for (const TReceberRoot::TListed& listed : *answer.receber)
        guids << listed.REC_GUID;
    return guids;
}

void TTorvaleApiReceber::Report(const QString& subject, const QString& text) const
{
    const TSettings& settings = FRun.Frame.GetSettings();
    const QString ambiente =
        TLibAcessTorvaleAPI::GetDescricaoAmbiente(TLibAcessTorvaleAPI(settings).CanAcess().Ambiente);
    TTorvaleApiSlack(settings, FRun.Frame.GetLog())
        .EnviaMensagem(Format("MERRANT 3.0 - %s \\nAmbiente: %s Contrato: %s Filial: %d", subject, ambiente,
                              FRun.Contrato, FRun.Filial),
                       text);
}

QString TTorvaleApiReceber::Get(const QByteArray& filtro) const
{
    ValidarParametros();
    return QString::fromUtf8(Request({"GET", "/receber", "Erro na busca da do receber!", filtro}));
}

QString TTorvaleApiReceber::Delete(const QByteArray& filtro) const
{
    return QString::fromUtf8(Request({"DELETE", "/receber", DeleteFailure, filtro}));
}

QString TTorvaleApiReceber::DeleteReceberCheque(const TChequeDeleteRoot& cheques) const
{
    return QString::fromUtf8(Request({"POST", "/cheque/delete", DeleteFailure, AsJson(cheques)}));
}

bool TTorvaleApiReceber::PutPagamento(const QString& guids) const
{
    if (!MayServe())
        return false;
    const QStringList columns{"REC_GUID", "REC_SLD", "REC_DTP", "REC_VTP"};
    const TFirebirdRows rows = FRun.Conexao.Open("select " + columns.join(", ") + " from RECEBER where " +
                                                 InCodes("REC_GUID", ReadGuids(guids)));
    const auto columnOf = [&](const TKeyList::TKey& key) {
        const QString name = QString::fromLatin1(key.Name);
        return columns.contains(name) ? name : QString();
    };
    if (!rows.IsEmpty())
        Request({"PUT", "/manutencao/receber/", Route.Operation, ReceberJson(rows, columnOf, TCheques::None)});
    return true;
}
