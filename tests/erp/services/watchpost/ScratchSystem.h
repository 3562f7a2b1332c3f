#pragma once

#include "tests/support/Testing.h"

/// An empty Debian system in a temporary folder. While it lives, the environment sends apt and dpkg there,
/// so that they need no root and never see the machine's own packages. It has a publisher's key pair.
class TScratchSystem : public TTempFolder {
public:
    TScratchSystem();
    ~TScratchSystem();

    QString PublicKey() const { return Path("publisher.pem"); }

    /// The bytes of a package that holds one program.
    QByteArray BuildPackage(const QString& name, const QString& version, const QString& program,
                            const QString& moreControlLines = {}, const QString& architecture = {}) const;
    QByteArray Sign(const QByteArray& content) const;
    /// Without regard to dependencies, which this system does not have.
    void Dpkg(const QStringList& arguments) const;

private:
    QStringList DpkgOptions() const;
};
