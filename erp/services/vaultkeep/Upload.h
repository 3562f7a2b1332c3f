#pragma once

#include "erp/services/vaultkeep/Attempts.h"

/// Brings each station's waiting archives to where they belong: as parts into our own cloud, or whole into the folder
/// that an outside platform synchronises. Then it sends the station's report, if there is something to tell.
/// A failure is logged and reported, and the next archive follows.
class TUpload {
public:
    explicit TUpload(TStepContext& context) : FContext(context), FAttempts(context, "upload") {}

    void Tick();

private:
    void NoteFailure(const TModelEstacao& estacao, const std::optional<QString>& failure) const;
    void TransmitirArquivos(const TModelEstacao& estacao);
    void SendToOwnCloud(const TModelArquivo& arquivo) const;
    void CopyToOutsidePlatform(const TModelArquivo& arquivo);
    void MarkArrived(TModelArquivo arquivo, const QString& md5, const QString& note) const;

    TStepContext& FContext;
    const TAttempts FAttempts;
};
