#pragma once

#include "erp/services/vaultkeep/StepContext.h"

#include <QSet>

/// Brings each station's waiting archives to where they belong: as parts into our own cloud, or whole into the folder
/// that an outside platform synchronises. Then it sends the station's report, if there is something to tell.
/// A failure is logged and reported, and the next archive follows.
class TUpload {
public:
    explicit TUpload(TStepContext& context) : FContext(context) {}

    void Tick();

private:
    void Attempt(const TModelEstacao& estacao, const std::function<void()>& work) const;
    void TransmitirArquivos(const TModelEstacao& estacao);
    void SendToOwnCloud(const TModelArquivo& arquivo) const;
    void CopyToOutsidePlatform(const TModelArquivo& arquivo);
    void MarkArrived(const TModelArquivo& arquivo, const QString& note) const;

    TStepContext& FContext;
    /// Archives for an outside platform whose files are gone. Their rows wait for ever, so they are reported only
    /// once: an error flag on every report would hide the next real one.
    QSet<int> FVanished;
};
