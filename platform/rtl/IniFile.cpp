#include "platform/rtl/IniFile.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"

#include <QFile>

namespace {

/// These take a trimmed line.
bool SaysNothing(const QString& line)
{
    return line.isEmpty() || line.startsWith(u';') || line.startsWith(u'#');
}

std::optional<QString> SectionOf(const QString& line)
{
    return line.startsWith(u'[') && line.endsWith(u']') ? std::optional(Trim(line.sliced(1).chopped(1))) : std::nullopt;
}

QString KeyOf(const QString& line)
{
    return Trim(line.section(u'=', 0, 0));
}

} // namespace

TIniFile::TIniFile(QString fileName) : FFileName(std::move(fileName))
{
    if (QFile::exists(FFileName))
        FLines = SplitLines(QString::fromUtf8(ReadFileBytes(FFileName)));
}

QList<std::pair<QString, QString>> TIniFile::Keys() const
{
    QList<std::pair<QString, QString>> keys;
    std::optional<QString> section;
    for (const QString& text : FLines) {
        const QString line = Trim(text);
        if (SectionOf(line))
            section = SectionOf(line);
        else if (section && !SaysNothing(line) && line.contains(u'='))
            keys.append({*section, KeyOf(line)});
    }
    return keys;
}

QString TIniFile::ReadString(const QString& section, const QString& key, const QString& fallback) const
{
    const auto line = Find(section, key).KeyLine;
    return line ? Trim(FLines[*line].section(u'=', 1)) : fallback;
}

bool TIniFile::ReadBool(const QString& section, const QString& key, bool fallback) const
{
    return TryStrToBool(ReadString(section, key)).value_or(fallback);
}

void TIniFile::WriteString(const QString& section, const QString& key, const QString& value)
{
    const QString line = key + u'=' + value;
    if (line.contains(u'\n') || line.contains(u'\r'))
        throw EConvertError(Format("The value of %s in \"%s\" cannot hold a line break", key, FFileName));
    const TPlace place = Find(section, key);
    if (place.KeyLine)
        FLines[*place.KeyLine] = line;
    else if (place.SectionEnd)
        FLines.insert(*place.SectionEnd, line);
    else
        FLines << u'[' + section + u']' << line;
}

void TIniFile::UpdateFile(std::optional<QFileDevice::Permissions> permissions) const
{
    WriteFileBytes(FFileName, Content(), permissions);
}

TIniFile::TPlace TIniFile::Find(const QString& section, const QString& key) const
{
    TPlace place;
    bool inSection = false;
    for (qsizetype i = 0; i < FLines.size() && !place.KeyLine; ++i) {
        const QString line = Trim(FLines[i]);
        if (SaysNothing(line))
            continue;
        if (const std::optional<QString> heading = SectionOf(line))
            inSection = SameText(*heading, section);
        else if (inSection && line.contains(u'=') && SameText(KeyOf(line), key))
            place.KeyLine = i;
        if (inSection)
            place.SectionEnd = i + 1;
    }
    return place;
}
