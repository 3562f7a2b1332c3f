#pragma once

// Firebird raises when a parameter is wider than the column that it is compared with. In a look-up, a text from
// outside that is too wide must simply match nothing:
//
//     erp.Open("select … where MUN_EST = " + AnyWidth("UF"), {{"UF", LookupText(estado)}});

#include <QString>

/// Wider than any column that is searched.
inline constexpr int LookupWidth = 255;

inline QString AnyWidth(const QString& parameter)
{
    return "cast(:" + parameter + " as varchar(" + QString::number(LookupWidth) + "))";
}

inline QString LookupText(const QString& text)
{
    return text.left(LookupWidth);
}
