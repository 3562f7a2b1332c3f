#pragma once

#include "erp/foundation/config/Servico.h"

class EUpdateError : public Exception {
public:
    using Exception::Exception;
};

/// One version of one program as a Debian package, with the publisher's signature beside it in a folder.
/// Both the watchdog, which downloads it, and root, who installs it, check it through this class.
class TUpdatePackage {
public:
    TUpdatePackage(TModelServico programa, int versao, QString folder);

    /// The packages of a program that lie in a folder, oldest first.
    static QList<TUpdatePackage> FindIn(const QString& folder, const TModelServico& programa);
    /// "torvale-vaultkeep"
    static QString PackageName(const TModelServico& programa);
    /// Without the publisher's key no package can pass.
    static bool CanVerify();

    int GetVersao() const { return FVersao; }
    QString FileName() const { return FPrograma.DescricaoInstalar(FVersao); }
    QString Path() const;
    QString SignaturePath() const { return Path() + SignatureSuffix; }
    static inline const QString SignatureSuffix = ".sig";

    /// Raises unless the publisher signed it, and it is this program in this version for this machine: a
    /// signature alone would also pass an old package, or another program's, under a new name.
    void Verify() const;
    void Remove() const;

private:
    TModelServico FPrograma;
    int FVersao;
    QString FFolder;
};
