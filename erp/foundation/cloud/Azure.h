#pragma once

#include "erp/foundation/Container.h"
#include "erp/foundation/cloud/Populators.h"

enum TTableName { tnMidiaSocial };

/// A contact of a company on a social network.
struct TMidiasSociais {
    QString CpfCnpj = {};
    QString Codigo = {};
    QString TipoMidia = {};
    QString Descricao = {};
    QString Contato = {};

    bool operator==(const TMidiasSociais&) const = default;
};

/// The storage client of the backup programs. Every operation returns only when its transfers have ended.
/// One thread uses it, and its callbacks come on that thread. A failed listing raises ENetError; other failures show
/// in the result, and their cause in GetLastError.
class TAzure {
public:
    using TAccounts = std::function<TCloudConnection(TContainer)>;
    using TProgressHandler = std::function<void(qsizetype done, qsizetype total)>;

    explicit TAzure(TAccounts accounts) : FAccounts(std::move(accounts)) {}
    Q_DISABLE_COPY_MOVE(TAzure)

    /// The account to work with, from the next listing or upload on.
    TContainer Container = TContainer::ctMalote;
    /// Where uploads go: "container" or "container/folder". For backups, the contract and the branch.
    QString LicencaSerie;
    /// For the upload of a list: the access to a new container, and folders below LicencaSerie (a Marca above 0, then
    /// a SubPasta that is not empty).
    TBlobAccess BlobAccess = baPrivate;
    int Marca = 0;
    QString SubPasta;
    /// Narrows the listings that the upload of a list and a deletion make for themselves.
    QString PrefixoGaleria;
    /// Without it the table operations do nothing and say so.
    std::optional<TTableName> TableName;

    /// Progress and failures, as texts for a person.
    std::function<void(const QString& message)> OnStatus;
    /// Counts the files of SendFileAzure.
    TProgressHandler OnProgress;
    /// Called ten times a second while transfers are waited for.
    std::function<void()> OnWaiting;

    /// The cause of the most recent failure.
    const QString& GetLastError() const { return FLastError; }

    /// The blobs of a container whose whole names begin with `prefixo`, by their names after `path`.
    /// Without a container, the containers of the account.
    TCloudListing GetFilesPrefixo(const QString& container, const QString& path, const QString& prefixo);
    /// The entries of LicencaSerie whose names contain `tipo` in any case; nothing when it has no entries at all.
    std::optional<QList<TCloudFile>> GetListFile(const QString& tipo);

    /// A file of that name is replaced only by a complete download.
    bool DownloadFile(const TCloudFile& entry, const QString& diretorio);
    /// Downloads by name look it up in the most recent listing; one that is not there is a failure.
    bool DownloadFile(const QString& filePath, const QString& diretorio);
    bool DownloadListFile(const QStringList& lista, const QString& diretorio, const TProgressHandler& progress = {});
    /// Like DownloadListFile and then JuntarArquivos, but the parts never lie on the disk.
    bool DownloadJoined(const QStringList& parts, const QString& target, const TProgressHandler& progress = {});

    bool DeleteFile(const TCloudFile& entry);
    /// By its name in the most recent listing, without one in LicencaSerie. What is not listed counts as deleted.
    bool DeleteFile(const QString& filePath);
    /// A private one. False also when it exists.
    bool CriarContainer(const QString& contrato);

    /// One small file into LicencaSerie.
    bool SendFileContainerBlob(const QString& path);
    /// Small files into LicencaSerie, `threads` at a time. Gives the paths of those that arrived.
    QStringList SendFileAzureMonitor(const QStringList& paths, int threads);
    /// One file of any size into LicencaSerie, as parts of 4 MB with a manifest. An earlier upload of it stays whole
    /// until every new part has arrived. When that fails, it raises and leaves the parts beside the file.
    void SendFileAzure(const QString& path, const QString& prefixo = {});
    /// Small files, each checked against a listing and sent again if need be. True when all of them are there.
    bool SendFileAzure(const QStringList& lista, const QString& prefixo = {});

    bool CreateRowTable(const TMidiasSociais& midia);
    bool UpdateRowTable(const TMidiasSociais& midia);
    bool DeleteRowTable(const TMidiasSociais& midia);
    enum class TAmbiente { Teste, Producao };
    /// The contacts of the company `midia.CpfCnpj`; nothing when they cannot be read.
    std::optional<QList<TMidiasSociais>> GetRowTable(const TMidiasSociais& midia, TAmbiente ambiente);

private:
    /// Begins an operation that does not depend on an earlier one, at the root of the current account.
    TAzurePopulator& ConexaoAzure();
    /// Goes on with the account of the most recent listing.
    TAzurePopulator& Populator();
    TAzurePopulator& ConnectForUpload(const QString& destination, TBlobAccess access);
    void LogHook(const QString& message, TCloudLogLevel level);
    bool IsListed(const QString& name);
    std::optional<QList<TCloudFile>> FindListed(const QStringList& names);
    bool Download(const QList<TCloudFile>& entries, const QString& diretorio, const TProgressHandler& progress);
    QStringList PartsOfEarlierUpload(const QString& manifestName);
    bool ReplaceBlobs(const QStringList& parts, const QString& manifest);
    QStringList NotListed(const QStringList& paths, const QString& destination, const QString& prefix);
    TTableEntity EntityOf(const TMidiasSociais& midia) const;

    TAccounts FAccounts;
    std::unique_ptr<TAzurePopulator> FPopulator;
    TCloudListing FListing;
    QString FLastError;
};
