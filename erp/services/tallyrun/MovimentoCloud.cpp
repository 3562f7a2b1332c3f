#include "erp/services/tallyrun/MovimentoCloud.h"

#include "erp/foundation/Lookup.h"
#include "erp/foundation/json/JsonDTO.h"
#include "platform/firebird/Query.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QRandomGenerator>

namespace {

const QString UpdateFailure = "Erro na atualização do movimento cloud! Erro: ";
const QString RemoveFailure = "Erro ao remover o id do movimento cloud! Erro: ";
const QString SetId = "update MOVIMENTOCLOUD set MVC_IDMG = :ID where MVC_GUID = :GUID";

bool IsFailureWithoutText(const TJSONValue& erro)
{
    return erro.IsObject() || erro.IsTrue() || (erro.IsArray() && !erro.Empty());
}

} // namespace

bool TDadosDTO::IsRefused() const
{
    return _id.isEmpty() && !Trim(ERRO).isEmpty();
}

TResultRoot TResultRoot::Parse(const QByteArray& answer)
{
    TResultRoot root = FromJson<TResultRoot>(answer);
    // The reader passes over an "ERRO" that is no text, and the row would count as sent.
    const std::optional<TJSONDocument> document = ParseJSON(answer);
    for (const auto& member : document->GetObject()) {
        if (member.name != "dados" || !member.value.IsArray() || member.value.Size() != root.dados.size())
            continue;
        auto row = root.dados.begin();
        for (const TJSONValue& element : member.value.GetArray()) {
            if (const TJSONValue* erro = FindJSONMember(element, "ERRO"); erro && IsFailureWithoutText(*erro))
                row->ERRO = QString::fromLatin1(JSONToText(*erro));
            ++row;
        }
    }
    return root;
}

QSet<qint64> TResultRoot::LogRefused(const TStationRun& run) const
{
    QSet<qint64> refused;
    for (const TDadosDTO& row : dados) {
        if (!row.IsRefused())
            continue;
        run.Log(Format("A API recusou o Guid %d: %s", row.GUID, row.ERRO));
        refused << row.GUID;
    }
    return refused;
}

qint64 TUpdateMovimentoCloud::Update(const QByteArray& answer) const
{
    QList<TDadosDTO> confirmed;
    Logged(UpdateFailure, [&] {
        confirmed = Confirmed(answer);
        FRun.Conexao.RunInTransaction([&] {
            if (AtualizaColaborador)
                UpdatePersons(confirmed);
            TFirebirdQuery setId(FRun.Conexao, SetId);
            for (const TDadosDTO& row : confirmed)
                setId.Open({{"ID", row._id}, {"GUID", row.GUID}});
        });
    });
    return confirmed.size();
}

QList<TDadosDTO> TUpdateMovimentoCloud::Confirmed(const QByteArray& answer) const
{
    TResultRoot result = TResultRoot::Parse(answer);
    // A receivable has one element for each cheque, and has arrived only when none of them is refused.
    const QSet<qint64> refused = result.LogRefused(FRun);
    result.dados.removeIf([&](const TDadosDTO& row) { return refused.contains(row.GUID); });
    return result.dados;
}

void TUpdateMovimentoCloud::UpdatePersons(const QList<TDadosDTO>& confirmed) const
{
    TFirebirdQuery setGuid(FRun.Conexao,
                           Format("update %0:s set %1:s_GUID = :GUID where %1:s_TIP = %2:s and %1:s_INF = %3:s",
                                  FRun.IsMatriz() ? "COLABORADOR" : "CLIENTE", FRun.IsMatriz() ? "COL" : "CLI",
                                  AnyWidth("TIP"), AnyWidth("INF")));
    for (const TDadosDTO& row : confirmed) {
        // An empty inscription would find every person who has none.
        if (row.GUID != 0 && !Trim(row.COL_INF).isEmpty())
            setGuid.Open({{"GUID", row.GUID}, {"TIP", LookupText(row.COL_TIP)}, {"INF", LookupText(row.COL_INF)}});
    }
}

void TUpdateMovimentoCloud::UpdateUltimaAtualizacao(const QMap<int, qint64>& counters) const
{
    Logged(UpdateFailure, [&] {
        FRun.Conexao.RunInTransaction([&] {
            for (const auto [empresa, counter] : counters.asKeyValueRange())
                FRun.Conexao.ExecSQL(
                    "update EMPRESA set EMP_UACF = :UACF where EMP_COD = :EMP and coalesce(EMP_UACF, 0) < :UACF",
                    {{"UACF", counter}, {"EMP", empresa}});
        });
    });
}

void TUpdateMovimentoCloud::Delete(qint64 guid) const
{
    Logged("Erro no delete do movimento cloud! Erro: ", [&] {
        FRun.Conexao.ExecSQL("delete from MOVIMENTOCLOUD where MVC_GUID = :GUID", {{"GUID", guid}});
    });
}

void TUpdateMovimentoCloud::UpdateRemoveIDMongo(qint64 guid) const
{
    Logged(RemoveFailure, [&] { FRun.Conexao.ExecSQL(SetId, {{"ID", QVariant()}, {"GUID", guid}}); });
}

void TUpdateMovimentoCloud::UpdateReceberOcorrencia(qint64 guid, const QString& tipo, const QString& inscricao) const
{
    Logged(RemoveFailure, [&] {
        FRun.Conexao.ExecSQL("update RECEBER set REC_TPC = :TPC, REC_INF = :INF where REC_GUID = :GUID",
                             {{"TPC", tipo}, {"INF", inscricao}, {"GUID", guid}});
    });
}

qint64 TUpdateMovimentoCloud::CreateGuid() const
{
    const qint64 guid = static_cast<qint32>(QRandomGenerator::global()->generate());
    FRun.Conexao.ExecSQL("insert into MOVIMENTOCLOUD (MVC_GUID) values (:GUID)", {{"GUID", guid}});
    return guid;
}

void TUpdateMovimentoCloud::Logged(const QString& prefix, const std::function<void()>& write) const
{
    try {
        write();
    } catch (const Exception& failure) {
        FRun.Log(prefix + failure.Message());
        throw;
    }
}
