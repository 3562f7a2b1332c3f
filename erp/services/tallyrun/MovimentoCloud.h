#pragma once

#include "erp/foundation/json/JsonMessage.h"
#include "erp/services/tallyrun/StationRun.h"

#include <QSet>

/// What the API says of one row.
struct TDadosDTO {
    qint64 GUID = 0;
    /// Its id in the cloud.
    QString _id;
    /// A failure that the API reports as an object, a list or `true` stands here as its JSON.
    QString ERRO;
    TLenient<int> COUNT, EMP, UAM, FILIAL;
    QString COL_INF, COL_TIP;

    JSON_MESSAGE(GUID, _id, ERRO, COUNT, EMP, UAM, FILIAL, COL_INF, COL_TIP)

    bool IsRefused() const;
};

/// The answer of every route that takes or hands out rows.
struct TResultRoot {
    QList<TDadosDTO> dados;

    JSON_MESSAGE(dados)

    /// Raises EConvertError unless the text is a JSON object.
    static TResultRoot Parse(const QByteArray& answer);

    /// Logs the elements that are refused, and answers their GUIDs.
    QSet<qint64> LogRefused(const TStationRun& run) const;
};

/// Writes the API's answers into the station's database, above all into the outbox MOVIMENTOCLOUD, whose rows count as
/// sent once they have an id. Each operation is all or nothing; a failure is logged and raised.
class TUpdateMovimentoCloud {
public:
    explicit TUpdateMovimentoCloud(const TStationRun& run) : FRun(run) {}

    /// Whether Update also gives persons the GUIDs under which the cloud knows them.
    bool AtualizaColaborador = false;

    /// Marks the rows that the answer names as sent, but for those that it refuses. Answers how many it confirms.
    qint64 Update(const QByteArray& answer) const;
    /// By company: the highest counter of its categories that the API has.
    void UpdateUltimaAtualizacao(const QMap<int, qint64>& counters) const;
    void Delete(qint64 guid) const;
    /// Queues the row again.
    void UpdateRemoveIDMongo(qint64 guid) const;
    void UpdateReceberOcorrencia(qint64 guid, const QString& tipo, const QString& inscricao) const;
    /// Queues a new random GUID.
    qint64 CreateGuid() const;

private:
    QList<TDadosDTO> Confirmed(const QByteArray& answer) const;
    void UpdatePersons(const QList<TDadosDTO>& confirmed) const;
    void Logged(const QString& prefix, const std::function<void()>& write) const;

    const TStationRun& FRun;
};
