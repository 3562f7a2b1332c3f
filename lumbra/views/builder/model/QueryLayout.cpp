#include "lumbra/views/builder/model/QueryLayout.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"

#include <QXmlStreamReader>

namespace {

constexpr int FarthestPosition = 100'000;

int ReadNumber(QXmlStreamReader& xml, const QString& attribute, int most)
{
    bool isNumber = false;
    const int number = xml.attributes().value(attribute).toInt(&isNumber);
    if (!isNumber || number < 0 || number > most)
        xml.raiseError(Localize("Invalid value of \"%s\".", attribute));
    return number;
}

/// A literal may hold any character, but XML drops a carriage return and forbids most other control characters.
void WriteSQL(QXmlStreamWriter& xml, QStringView sql)
{
    const auto isSpecial = [](QChar c) { return (c < u' ' && c != u'\n' && c != u'\t') || c.unicode() >= 0xFFFE; };
    while (true) {
        const qsizetype plain = std::ranges::find_if(sql, isSpecial) - sql.begin();
        xml.writeCharacters(sql.first(plain).toString());
        if (plain == sql.size())
            return;
        if (sql[plain] == u'\r') {
            xml.writeEntityReference("#13");
        } else {
            xml.writeEmptyElement("char");
            xml.writeAttribute("code", QString::number(sql[plain].unicode()));
        }
        sql = sql.sliced(plain + 1);
    }
}

QString ReadSQL(QXmlStreamReader& xml)
{
    QString sql;
    while (xml.readNext() != QXmlStreamReader::EndElement && !xml.hasError()) {
        if (xml.isCharacters()) {
            sql += xml.text();
        } else if (xml.isStartElement()) {
            sql += QChar(char16_t(ReadNumber(xml, "code", 0xFFFF)));
            xml.skipCurrentElement();
        }
    }
    return sql;
}

} // namespace

TQueryLayout TQueryLayout::FromXML(const QString& text)
{
    TQueryLayout layout;
    if (text.isEmpty())
        return layout;
    QXmlStreamReader xml(text);
    if (xml.readNextStartElement() && xml.name() == u"layout" && xml.readNextStartElement() && xml.name() == u"sql")
        layout.SQL = ReadSQL(xml);
    else if (!xml.hasError())
        xml.raiseError(Localize("It holds no query."));
    while (xml.readNextStartElement()) {
        if (xml.name() == u"box")
            layout.Positions.append({ReadNumber(xml, "x", FarthestPosition), ReadNumber(xml, "y", FarthestPosition)});
        xml.skipCurrentElement();
    }
    if (xml.hasError())
        throw Exception(Localize("The layout of the query builder cannot be read: %s", xml.errorString()));
    return layout;
}

QString TQueryLayout::ToXML() const
{
    QString text;
    if (SQL.isEmpty())
        return text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement("layout");
    xml.writeStartElement("sql");
    WriteSQL(xml, SQL);
    xml.writeEndElement();
    for (const QPoint position : Positions) {
        xml.writeEmptyElement("box");
        xml.writeAttribute("x", QString::number(std::min(position.x(), FarthestPosition)));
        xml.writeAttribute("y", QString::number(std::min(position.y(), FarthestPosition)));
    }
    xml.writeEndElement();
    return text;
}
