#pragma once

#include <QString>

#include <concepts>
#include <initializer_list>
#include <variant>

/// One argument of Format.
struct TFormatArgument {
    TFormatArgument(QString text) : Value(std::move(text)) {}
    TFormatArgument(QStringView text) : Value(text.toString()) {}
    TFormatArgument(const char* text) : Value(QString::fromUtf8(text)) {}
    TFormatArgument(QChar character) : Value(QString(character)) {}
    template <std::integral T>
    TFormatArgument(T number) : Value(qint64(number))
    {}
    TFormatArgument(double number) : Value(number) {}

    std::variant<QString, qint64, double> Value;
};

QString FormatList(QStringView format, std::initializer_list<TFormatArgument> arguments);

/// Fills "%[index:][-][width][.precision]type" with the types s, d, x, f and g; "%%" is a percent sign.
/// The precision is the most characters of s, the fewest digits of d and x, and the decimals of f (2 if
/// not given). Numbers are written with "." and without grouping. Format texts may come from
/// translations, so a missing or unfitting argument raises EConvertError instead of reading memory.
template <class... Arguments>
QString Format(const QString& format, const Arguments&... arguments)
{
    return FormatList(format, {TFormatArgument(arguments)...});
}
