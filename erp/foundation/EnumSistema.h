#pragma once

#include <QString>

#include <optional>

/// The programs of the back office. The numbers are stored, and known to the central web service.
enum class TEnumSistema {
    Overseer,
    Setwell,
    Vaultkeep,
    Corvane,
    Vendora,
    Agentor,
    Watchpost,
    TorvaleRepresentante, ///< the representatives' web application, which runs in Tomcat
    Tallyrun,
    IntegradorService,
    Gaugeline
};

/// The display name, which is also the key of the program's row; "EXCEPTION" for a number outside the list.
QString EnumSistemaToString(TEnumSistema sistema);
QString EnumSistemaToLog(TEnumSistema sistema);

/// By display name, in any case.
std::optional<TEnumSistema> TryStringToEnumSistema(const QString& name);
/// An unknown name gives Overseer.
TEnumSistema StringToEnumSistema(const QString& name);

/// "21.009.01" is stored as 2100901; a text with anything but digits and points gives 0.
int VersaoToInt(const QString& versao);
QString VersaoToString(int versao);
