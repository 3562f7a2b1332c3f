#pragma once

#include <QString>

/// The storage accounts. Backups of contracts are spread over several by the contract's year.
enum class TContainer {
    ctMalote,
    ctUpdateSistema,
    ctBackupCloud,
    ctRelatorios,
    ctImagemModelo,
    ctTorvaleImagem,
    ctBackupHQBird,
    ctStoreImagem,
    ctTestStoreImagem,
    ctBackupMongo,
    ctBackupContratoTorvale, ///< contracts of any other year
    ctBackupContrato2005a2010,
    ctBackupContrato2011a2015,
    ctBackupContrato2016,
    ctBackupContrato2017,
    ctBackupContrato2018,
    ctBackupContrato2019,
    ctBackupContrato2020,
    ctBackupContrato2021,
    ctBackupContrato2022,
    ctBackupContrato2023,
    ctBackupContrato2024,
    ctBackupContrato2025,
    ctBackupContrato2026,
    ctBackupContrato2027,
    ctBackupContrato2028,
    ctBackupContrato2029,
    ctBackupContrato2030,
};

/// The member's name without "ct", as the settings file knows it: "BackupContrato2019".
QString ContainerName(TContainer container);
TContainer BackupContainerOfYear(int year);
