#include "erp/foundation/Geral.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Text.h"
#include "platform/system/Machine.h"

#include <QDir>

QString ProgramFolder(const TSettings& settings)
{
    const QString folder = NativePath(settings.Get(Setting::ProgramFolder));
    return folder.isEmpty() ? ExtractFilePath(ExecutablePath()) : folder;
}

std::unique_ptr<IServiceManager> CreateServiceManager(const TSettings& settings)
{
    const QString choice = LowerCase(settings.Get(Setting::ServiceManager));
    if (choice == "systemd" || (choice == "auto" && IsSystemdRunning()))
        return std::make_unique<TSystemdServices>();
    if (choice != "processes" && choice != "auto")
        throw ESettingError("The setting Manager of section [Services] must be auto, systemd or processes");

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TORVALE_HOME", settings.GetHome());
    return std::make_unique<TProcessServices>(ProgramFolder(settings), settings.GetHome(), environment);
}

void IniciarServico(TEnumSistema sistema, const TControllerServico& servicos, const IServiceManager& manager)
{
    const QString service = NomeServico(sistema);
    if (servicos.podeExecutar(sistema) && !manager.IsRunning(service))
        manager.Start(service);
}

qint64 TamanhoArquivo(const QString& arquivo)
{
    const QFileInfo file(NativePath(arquivo));
    if (file.exists())
        return file.size();
    const QFileInfoList matches = file.dir().entryInfoList({file.fileName()}, QDir::Files, QDir::Name);
    return matches.isEmpty() ? 0 : matches.last().size();
}
