#include "erp/foundation/EnumSistema.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <array>

namespace {

struct TProgramNames {
    const char* Display;
    const char* Log;
};

constexpr auto Programs = std::to_array<TProgramNames>({
    {"OVERSEER", "LogOverseer.log"},
    {"SETWELL", "LogSetwell.log"},
    {"VAULTKEEP", "LogVaultkeep.log"},
    {"CORVANE", "LogCorvane.log"},
    {"VENDORA", "LogVendora.log"},
    {"AGENTOR", "LogAgentor.log"},
    {"WATCHPOST", "LogWatchpost.log"},
    {"TORVALE REPRESENTANTE", "LogTorvaleRepresentante.log"},
    {"TALLYRUN", "LogTallyrun.log"},
    {"INTEGRADOR SERVICE", "LogIntegradorService.log"},
    {"GAUGELINE", "LogGaugeline.log"},
});

TProgramNames NamesOf(TEnumSistema sistema)
{
    const auto index = static_cast<size_t>(sistema);
    return index < Programs.size() ? Programs[index] : TProgramNames{"EXCEPTION", "LogException.log"};
}

} // namespace

QString EnumSistemaToString(TEnumSistema sistema)
{
    return NamesOf(sistema).Display;
}

QString EnumSistemaToLog(TEnumSistema sistema)
{
    return NamesOf(sistema).Log;
}

std::optional<TEnumSistema> TryStringToEnumSistema(const QString& name)
{
    for (size_t index = 0; index < Programs.size(); ++index) {
        if (SameText(name, Programs[index].Display))
            return static_cast<TEnumSistema>(index);
    }
    return std::nullopt;
}

TEnumSistema StringToEnumSistema(const QString& name)
{
    return TryStringToEnumSistema(name).value_or(TEnumSistema::Overseer);
}

int VersaoToInt(const QString& versao)
{
    return QString(versao).remove('.').toInt();
}

QString VersaoToString(int versao)
{
    return Format("%.2d.%.3d.%.2d", versao / 100'000, versao / 100 % 1000, versao % 100);
}
