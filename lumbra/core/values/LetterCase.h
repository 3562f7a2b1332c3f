#pragma once

#include <QString>

enum class TCapitals { None, FirstLetter, EachWord, All };

/// The text with these capitals, as the user's language pairs them with small letters: in Turkish i with İ and ı with
/// I. It keeps its length, so "groß" never becomes "GROSS".
QString WithCapitals(const QString& text, TCapitals capitals);
