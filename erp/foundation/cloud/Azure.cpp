#include "erp/foundation/cloud/Azure.h"

#include "erp/foundation/Paths.h"

#include <QDir>

namespace {

constexpr const char* ProductionTable = "MIDIASSOCIAIS";
constexpr const char* TestTable = "MIDIASSOCIAIS_TESTE";

} // namespace

TAzurePopulator& TAzure::ConexaoAzure()
{
    FListing.clear();
    FPopulator = std::make_unique<TAzurePopulator>(FAccounts(Container));
    FPopulator->Logger = [this](const QString& message, TCloudLogLevel level) { LogHook(message, level); };
    FPopulator->OnWaiting = [this] {
        if (OnWaiting)
            OnWaiting();
    };
    return *FPopulator;
}

TAzurePopulator& TAzure::Populator()
{
    return FPopulator ? *FPopulator : ConexaoAzure();
}

void TAzure::LogHook(const QString& message, TCloudLogLevel level)
{
    // Every upload first tries to create its container.
    if (message.contains("The specified container already exists"))
        return;
    if (level == TCloudLogLevel::Failure)
        FLastError = message;
    if (OnStatus)
        OnStatus(message);
}

TCloudListing TAzure::GetFilesPrefixo(const QString& container, const QString& path, const QString& prefixo)
{
    return FListing = ConexaoAzure().SetPathPrefixo(container, path, prefixo);
}

std::optional<QList<TCloudFile>> TAzure::GetListFile(const QString& tipo)
{
    QList<TCloudFile> entries = GetFilesPrefixo(LicencaSerie, {}, {}).values();
    if (entries.isEmpty())
        return std::nullopt;
    entries.removeIf([&](const TCloudFile& entry) { return !entry.Name.contains(tipo, Qt::CaseInsensitive); });
    return entries;
}

bool TAzure::DownloadFile(const TCloudFile& entry, const QString& diretorio)
{
    if (!QDir().mkpath(NativePath(diretorio))) {
        LogHook("Ocorreu um Erro na Criação do Diretório!", TCloudLogLevel::Failure);
        return false;
    }
    return Download({entry}, diretorio, {});
}

bool TAzure::DownloadFile(const QString& filePath, const QString& diretorio)
{
    return IsListed(filePath) && DownloadFile(FListing[filePath], diretorio);
}

bool TAzure::DownloadListFile(const QStringList& lista, const QString& diretorio, const TProgressHandler& progress)
{
    if (!QDir().mkpath(NativePath(diretorio))) {
        LogHook("Ocorreu um erro na criação do diretório!", TCloudLogLevel::Failure);
        return false;
    }
    const std::optional<QList<TCloudFile>> entries = FindListed(lista);
    return entries && Download(*entries, diretorio, progress);
}

bool TAzure::DownloadJoined(const QStringList& parts, const QString& target, const TProgressHandler& progress)
{
    const std::optional<QList<TCloudFile>> entries = FindListed(parts);
    return entries && Populator().DownloadJoined(*entries, NativePath(target), [&](qsizetype count) {
        if (progress)
            progress(count, parts.size());
    });
}

std::optional<QList<TCloudFile>> TAzure::FindListed(const QStringList& names)
{
    QList<TCloudFile> entries;
    for (const QString& name : names) {
        if (!IsListed(name))
            return std::nullopt;
        entries.append(FListing[name]);
    }
    return entries;
}

bool TAzure::IsListed(const QString& name)
{
    if (!FListing.contains(name))
        LogHook(QString("\"%1\" is not in the storage").arg(name), TCloudLogLevel::Failure);
    return FListing.contains(name);
}

bool TAzure::Download(const QList<TCloudFile>& entries, const QString& diretorio, const TProgressHandler& progress)
{
    TAzurePopulator& populator = Populator();
    bool allStarted = true;
    qsizetype started = 0;
    for (const TCloudFile& entry : entries) {
        populator.WaitForFreeSlot(TCloudPopulator::MaxJobsForMany);
        allStarted &= populator.DownloadFile(entry, diretorio);
        if (progress)
            progress(++started, entries.size());
    }
    return populator.FinishTransfers().Failed.isEmpty() && allStarted;
}

bool TAzure::DeleteFile(const TCloudFile& entry)
{
    return Populator().DeleteFile(entry);
}

bool TAzure::DeleteFile(const QString& filePath)
{
    if (!FPopulator && !PrefixoGaleria.trimmed().isEmpty())
        GetFilesPrefixo(LicencaSerie, {}, PrefixoGaleria);
    else if (!FPopulator)
        GetFilesPrefixo(LicencaSerie, Marca > 0 ? QString::number(Marca) : QString(), {});
    return !FListing.contains(filePath) || DeleteFile(FListing[filePath]);
}

bool TAzure::CriarContainer(const QString& contrato)
{
    return Populator().CreateContainer(contrato, baPrivate);
}

TTableEntity TAzure::EntityOf(const TMidiasSociais& midia) const
{
    return {LicencaSerie + '|' + midia.CpfCnpj,
            midia.Codigo,
            {{"Descricao", midia.Descricao}, {"TipoMidia", midia.TipoMidia}, {"Contato", midia.Contato}}};
}

bool TAzure::CreateRowTable(const TMidiasSociais& midia)
{
    return TableName && ConexaoAzure().InsertEntity(ProductionTable, EntityOf(midia));
}

bool TAzure::UpdateRowTable(const TMidiasSociais& midia)
{
    return TableName && ConexaoAzure().UpdateEntity(ProductionTable, EntityOf(midia));
}

bool TAzure::DeleteRowTable(const TMidiasSociais& midia)
{
    return TableName && ConexaoAzure().DeleteEntity(ProductionTable, EntityOf(midia));
}

std::optional<QList<TMidiasSociais>> TAzure::GetRowTable(const TMidiasSociais& midia, TAmbiente ambiente)
{
    if (!TableName)
        return std::nullopt;
    const char* table = ambiente == TAmbiente::Producao ? ProductionTable : TestTable;
    const auto rows = ConexaoAzure().QueryEntities(table, EntityOf(midia).PartitionKey);
    if (!rows)
        return std::nullopt;

    QList<TMidiasSociais> contacts;
    for (const TTableEntity& row : *rows)
        contacts.append(
            {midia.CpfCnpj, row.RowKey, row.Columns["TipoMidia"], row.Columns["Descricao"], row.Columns["Contato"]});
    return contacts;
}
