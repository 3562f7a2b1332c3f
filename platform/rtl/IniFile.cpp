#include "platform/rtl/IniFile.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"

#include <QFile>

TIniFile::TIniFile(QString fileName) : FFileName(std::move(fileName))
{
    if (QFile::exists(FFileName))
        FLines = SplitLines(QString::fromUtf8(ReadFileBytes(FFileName)));
}

bool TIniFile::ValueExists(const QString& section, const QString& key) const
{
    return Find(section, key).KeyLine.has_value();
}

QString TIniFile::ReadString(const QString& section, const QString& key, const QString& fallback) const
{
    const auto line = Find(section, key).KeyLine;
    return line ? Trim(FLines[*line].section(u'=', 1)) : fallback;
}

qint64 TIniFile::ReadInteger(const QString& section, const QString& key, qint64 fallback) const
{
    return TryStrToInt64(ReadString(section, key)).value_or(fallback);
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
    WriteFileBytes(FFileName, (FLines.join(u'\n') + u'\n').toUtf8(), permissions);
}

TIniFile::TPlace TIniFile::Find(const QString& section, const QString& key) const
{
    TPlace place;
    bool inSection = false;
    for (qsizetype i = 0; i < FLines.size() && !place.KeyLine; ++i) {
        const QString line = Trim(FLines[i]);
        if (line.isEmpty() || line.startsWith(u';') || line.startsWith(u'#'))
            continue;
        if (line.startsWith(u'[') && line.endsWith(u']'))
            inSection = SameText(Trim(line.sliced(1).chopped(1)), section);
        else if (inSection && line.contains(u'=') && SameText(Trim(line.section(u'=', 0, 0)), key))
            place.KeyLine = i;
        if (inSection)
            place.SectionEnd = i + 1;
    }
    return place;
}
