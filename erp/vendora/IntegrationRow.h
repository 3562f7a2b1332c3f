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
};

/// A station while a pass serves it.
struct TServedStation {
    TServiceFrame& Frame;
    const TVendoraOptions& Options;
    TErrorMail& Mail;
    const TModelEstacao& Estacao;
    TFirebirdConnection& Erp;
    TStationMemory& Memory;
    TEdition Edition;

    void Log(const QString& message) const { Frame.GetLog().Registra(message); }
    bool Stopping() const { return Frame.GetStop().IsSet(); }
    /// Logs and mails a failure that no step has a text for.
    void ReportUnexpected(const QString& message, const QString& url = {}) const;
};

/// One row of a station's table ECOMMERCE, as it was when the pass selected it.
struct TIntegrationRow : TServedStation {
    TFirebirdRow Columns;

    TFirebirdField operator[](const QString& column) const { return Columns[column]; }
    QString Url() const { return Columns["ECO_URL"].AsString(); }
    TVOEcommerce ReadSettings() const;

    void EnviaEmailErro(const QString& text) const { Mail.EnviaEmailErro({Estacao, Erp, Url()}, text); }
    /// The heartbeat: tells the central web service that this integration is being served. A failure is logged.
    void EnviaSituacaoRobo(const QString& erro = {}) const;
};
