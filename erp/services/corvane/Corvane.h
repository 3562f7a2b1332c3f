#pragma once

#include "erp/foundation/Changes.h"
#include "erp/foundation/frame/ServiceThread.h"
#include "erp/services/corvane/Consultas.h"

/// Sends the figures of each store to the central web service: one zipped bundle with all that has changed
/// since the store's mark, which moves only when the bundle was accepted. It belongs to the service's thread.
/// A failure is logged and ends that store's bundle; the same figures are sent at the next tick.
class TCorvane {
public:
    /// `patience` is how long a bundle waits for a sale that is still open.
    explicit TCorvane(const TServiceThread& thread, std::chrono::seconds patience = UsualPatience)
        : FThread(thread), FPatience(patience)
    {}

    void TimerTimer() const;
    void EnviarMalote(TFirebirdConnection& erp, const TLoja& loja) const;

private:
    void ServeStation(const TModelEstacao& estacao, TFirebirdConnection& erp) const;
    void ServeLantix(const TModelEstacao& estacao, TFirebirdConnection& erp) const;
    void PauseOnePeriod() const;

    void SendChanges(TFirebirdConnection& erp, const TLoja& loja) const;
    TChanges<TMovimentos> Read(TFirebirdConnection& erp, const TLoja& loja, const TMarca& marca) const;
    /// Whether the central service accepted it.
    bool Transmit(const QByteArray& json) const;

    const TServiceThread& FThread;
    std::chrono::seconds FPatience;
};

void SetUpCorvane(TServiceThread& thread);
