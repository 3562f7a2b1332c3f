#pragma once

// Text routines for what travels between the ERP and its peers.

#include "platform/rtl/Currency.h"

#include <functional>

/// Plain ASCII that the ERP's fields and the shops take: letters lose their accents, "&", "<", ">" and the double
/// quote go, and any other unusual character becomes a blank. Trimmed.
QString RemoveAcentos(const QString& text);
QString SomenteNumeros(const QString& text);
/// For a query value. "&", "+", "/", "?" and ":" stay as they are.
QString URLEncode(const QString& text);
/// "1.234,50", whatever the locale.
QString FormataMoeda(Currency amount);

/// The outside library that knows each state's rules: "DllInscE32.Dll" beside the program.
QString InscricaoEstadualLibrary();

/// Checks a state registration; `contribuinte` "S" refuses one without a number. `result` becomes the reason for a
/// refusal, or empty; "ISENTO" and a missing library leave it as it is. `show` gets the refusal's words for a user.
void ValidaInscricaoEstadual(const QString& inscricao, const QString& estado, const QString& contribuinte,
                             QString& result, const std::function<void(const QString&)>& show = {},
                             const QString& library = InscricaoEstadualLibrary());
