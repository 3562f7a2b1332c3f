#include "erp/foundation/Sistema.h"

#include "erp/foundation/Paths.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Text.h"
#include "platform/system/Launchers.h"
#include "platform/system/Machine.h"
#include "platform/system/Processes.h"
#include "platform/system/SystemError.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>
#include <QVersionNumber>

#include <cstdio>

TSistema& TSistema::GetInstance()
{
    static TSistema instance;
    return instance;
}

QString TSistema::GetSenhaSYSDBA() const
{
    return LoadSettings().Get(AutenticaSYSDBA ? Setting::FirebirdAlternativePassword : Setting::FirebirdAdminPassword);
}

bool TSistema::HasMarker(const QString& fileName) const
{
    const QString configured = NativePath(LoadSettings().Get(Setting::PublicFolder));
    const QDir folder(QDir(GetPathSistema()).filePath(configured.isEmpty() ? QString("public") : configured));
    // Name filters ignore case, as the people who create these files do.
    return !folder.entryList({fileName}, QDir::Files).isEmpty();
}

QString TSistema::GetPathNomeSistema() const
{
    return ExtractFileName(ExecutablePath());
}

QString TSistema::GetNomeSistema() const
{
    return QFileInfo(ExecutablePath()).completeBaseName();
}

QString TSistema::GetNomeSistemaMinusculo() const
{
    return LowerCase(GetNomeSistema());
}

QString TSistema::GetNomeSistemaMaiusculo() const
{
    return UpperCase(GetNomeSistema());
}

QString TSistema::GetVersaoArq() const
{
    QList<int> numbers = QVersionNumber::fromString(QCoreApplication::applicationVersion()).segments();
    numbers.resize(4);
    return QVersionNumber(numbers).toString();
}

QString TSistema::GetPathSistema() const
{
    const QString home = qEnvironmentVariable("TORVALE_HOME");
    return home.isEmpty() ? ExtractFilePath(ExecutablePath()) : JoinPath(QDir(NativePath(home)).absolutePath(), {});
}

QString TSistema::GetPathGeral() const
{
    const QString folder = GetPathSistema();
    const QString ownFolder = GetNomeSistema() + '/';
    return EndsText('/' + ownFolder, folder) ? folder.chopped(ownFolder.size()) : folder;
}

QString TSistema::GetPathUser() const
{
    return JoinPath(QDir::homePath(), "torvale/");
}

QString TSistema::GetFormatPath(const QString& path) const
{
    return NativePath(path);
}

qint64 TSistema::FindProcess(const QString& processName) const
{
    return FindProcesses(NativePath(processName)).value(0);
}

bool TSistema::KillProcess(const QString& file) const
{
    const QList<qint64> ids = FindProcesses(NativePath(file));
    for (const qint64 id : ids)
        EndProcess(id, TEndProcess::Force);
    return !ids.isEmpty();
}

qint64 TSistema::GetFileSize(const QString& fileName) const
{
    const QFileInfo file(NativePath(fileName));
    return file.exists() ? file.size() : -1;
}

bool TSistema::IsServidorBanco(const QString& conexao) const
{
    static const QRegularExpression remote(R"(^(?<host>[^/:]+)(?:/(?<port>\d+))?:(?<path>.*)$)");
    const QRegularExpressionMatch parts = remote.match(conexao);
    const QString host = parts.captured("host");
    const QString port = parts.captured("port");
    if (!parts.hasMatch() || (host != "LOCALHOST" && host != LocalIPv4Address()))
        return port.isEmpty() && QFile::exists(NativePath(conexao));
    const bool usualPort = port.isEmpty() || (port.size() == 4 && port.startsWith("305"));
    return usualPort && QFile::exists(NativePath(parts.captured("path")));
}

void TSistema::CriarAtalho(const QString& nomeArquivo, const QStringList& parametros, const QString& diretorioInicial,
                           const QString& nomeDoAtalho) const
{
    CreateDesktopLauncher(nomeDoAtalho, QStringList(ProgramFileName(NativePath(nomeArquivo))) + parametros,
                          NativePath(diretorioInicial));
}

void TSistema::ApagarAtalho(const QString& nomeDoAtalho) const
{
    RemoveDesktopLauncher(nomeDoAtalho);
}

void TSistema::CopyLineCDS(const TDataSet& origem, TDataSet& destino, TCopyLine target) const
{
    // Read first, so that a field which the source lacks leaves no half-written row.
    QVariantList values;
    for (const auto& field : destino.GetFields())
        values << origem.FieldByName(field->GetFieldName()).GetAsVariant();
    if (target == TCopyLine::IntoNewRow)
        return destino.AppendRecord(values);

    const bool browsing = destino.GetState() == dsBrowse;
    if (browsing)
        destino.Edit();
    for (int index = 0; index < values.size(); ++index)
        destino.GetFields()[index].SetAsVariant(values[index]);
    if (browsing)
        destino.Post();
}

void TSistema::SetCaptionDesenvolvimento(const QString& className,
                                         const std::function<void(const QString&)>& appendToCaption) const
{
    if (GetSetorDesenvolvimento())
        appendToCaption(" - " + className);
}

void TSistema::AtualizaTorvaleBackup() const
{
    const QString tool = ProgramFileName("TorvaleBackup.exe");
    const QString installed = GetPathGeral() + tool;
    const QString newCopy = GetPathSistema() + tool;
    if (newCopy == installed || !QFile::exists(newCopy))
        return;
    if (!QFile::exists(installed)) {
        QFile::remove(newCopy);
        return;
    }
    // One rename replaces the tool or leaves it as it was, so there is no old copy to put back.
    if (std::rename(QFile::encodeName(newCopy).constData(), QFile::encodeName(installed).constData()) != 0)
        RaiseLastSystemError("replace " + installed);
    if (KillProcess(installed))
        StartDetached(installed);
}
