#pragma once

#include "erp/foundation/Settings.h"
#include "erp/foundation/config/Servico.h"
#include "platform/system/ServiceManager.h"

#include <memory>

namespace Setting {
/// "systemd", "processes", or "auto" for systemd where it runs.
inline const TSettingKey ServiceManager{"Services", "Manager", "auto"};
/// Where plain processes are started from; the running program's own folder when not set.
inline const TSettingKey ProgramFolder{"Services", "ProgramFolder"};
} // namespace Setting

/// Where the installation's programs lie.
QString ProgramFolder(const TSettings& settings);
std::unique_ptr<IServiceManager> CreateServiceManager(const TSettings& settings);

/// Starts a program's service when it is not running and its row allows it. Does not wait for it.
void IniciarServico(TEnumSistema sistema, const TControllerServico& servicos, const IServiceManager& manager);

/// 0 when there is no such file. The name may hold "*" and "?": then the last match counts.
qint64 TamanhoArquivo(const QString& arquivo);
