#pragma once

#include "erp/vendora/ErrorMail.h"
#include "erp/vendora/values/Ecommerce.h"

/// The ERP's two editions: that of a garment maker's head office, and that of a shop's till.
enum class TEdition { Garment, PointOfSale };

struct TPositionKey {
    int Produto = 0;
    int Tamanho = 0;
};

/// What the service keeps of a station from one pass to the next.
struct TStationMemory {
    /// The last position that a push has tried, by integration.
    QHash<int, TPositionKey> LastTried;
    /// The same at the point of sale: that position's stamp.
    QHash<int, qint64> LastStampTried;
    /// By integration, the step with which its next run begins, where the last one ended early.
    QHash<int, size_t> FirstStep;
    /// The integration whose call the central web service left without an answer last; 0 for none.
    int CentralWasSilentFor = 0;
};

/// What the central web service leaves without an answer. Each further call would cost as long a wait, during which no
/// shop is served.
struct TCentralSilence {
    /// Nothing more is asked in this pass.
    bool IsSilent = false;
    /// The same for heartbeats alone, which wait so briefly that this says nothing of other calls.
    bool IgnoresHeartbeats = false;
    /// Where a call was left without an answer last.
    std::optional<TChaveEstacao> Station = {};
};

/// A station while a pass serves it.
struct TServedStation {
    TServiceFrame& Frame;
    const TVendoraOptions& Options;
    TErrorMail& Mail;
    const TModelEstacao& Estacao;
    TFirebirdConnection& Erp;
    TStationMemory& Memory;
    TCentralSilence& Central;
    TEdition Edition;

    void Log(const QString& message) const { Frame.GetLog().Registra(message); }
    bool Stopping() const { return Frame.GetStop().IsSet(); }
    /// Logs and mails a failure that no step has a text for.
    void ReportUnexpected(const QString& message, const QString& url = {}) const;
    /// Raises when the central web service is not to be asked any more in this pass.
    void RequireCentral() const;
};

/// One row of a station's table ECOMMERCE, as it was when the pass selected it.
struct TIntegrationRow : TServedStation {
    TFirebirdRow Columns;

    TFirebirdField operator[](const QString& column) const { return Columns[column]; }
    QString Url() const { return Columns["ECO_URL"].AsString(); }
    TVOEcommerce ReadSettings() const;

    void EnviaEmailErro(const QString& text) const { Mail.EnviaEmailErro({Estacao, Erp, Url()}, text); }
    /// To be called when the central web service has left a call of this integration without an answer.
    void NoteCentralSilence() const;
    /// The heartbeat: tells the central web service that this integration is being served. A failure is logged.
    void EnviaSituacaoRobo(const QString& erro = {}) const;
};
