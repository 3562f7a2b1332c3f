#include "erp/foundation/Container.h"

#include <array>

namespace {

constexpr int FirstYearAlone = 2016;
constexpr int LastYearAlone = 2030;
constexpr int FirstOfTheYears = static_cast<int>(TContainer::ctBackupContrato2016);

constexpr std::array Names = {"Malote",
                              "UpdateSistema",
                              "BackupCloud",
                              "Relatorios",
                              "ImagemModelo",
                              "TorvaleImagem",
                              "BackupHQBird",
                              "StoreImagem",
                              "TestStoreImagem",
                              "BackupMongo",
                              "BackupContratoTorvale",
                              "BackupContrato2005a2010",
                              "BackupContrato2011a2015"};
static_assert(Names.size() == FirstOfTheYears);

} // namespace

QString ContainerName(TContainer container)
{
    const int index = static_cast<int>(container);
    if (index < FirstOfTheYears)
        return Names[index];
    return "BackupContrato" + QString::number(FirstYearAlone + index - FirstOfTheYears);
}

TContainer BackupContainerOfYear(int year)
{
    if (year >= 2005 && year <= 2010)
        return TContainer::ctBackupContrato2005a2010;
    if (year >= 2011 && year <= 2015)
        return TContainer::ctBackupContrato2011a2015;
    if (year >= FirstYearAlone && year <= LastYearAlone)
        return static_cast<TContainer>(FirstOfTheYears + year - FirstYearAlone);
    return TContainer::ctBackupContratoTorvale;
}
