#include "lumbra/dataio/ado/DataLinks.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/core/files/FileTools.h"
#include "lumbra/dataio/ado/Odbc.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"

#include <QDir>
#include <QRegularExpression>

namespace {

struct TAttribute {
    const char* Key;
    QString TConnectionParts::*Part;
};

constexpr TAttribute Attributes[] = {
    {"Driver", &TConnectionParts::Driver},     {"DSN", &TConnectionParts::DataSource},
    {"Server", &TConnectionParts::Server},     {"Port", &TConnectionParts::Port},
    {"Database", &TConnectionParts::Database}, {"UID", &TConnectionParts::User},
    {"PWD", &TConnectionParts::Password},
};

/// Without the first, the driver fetches a table whole before it answers; the second is how many rows it asks for at
/// once, of which its own 100 take for ever over a distance. Without the third, Booleans arrive as text.
constexpr const char* PostgreSQLAttributes[] = {"UseDeclareFetch=1", "Fetch=10000", "BoolsAsChar=0"};

/// Only where it is needed: not every driver takes the braces off again.
QString Braced(const QString& value)
{
    static const QRegularExpression special(R"([;{}]|^\s|\s$)");
    return value.contains(special) ? u'{' + QString(value).replace("}", "}}") + u'}' : value;
}

QString Unbraced(const QString& value)
{
    return value.startsWith(u'{') && value.endsWith(u'}') ? value.sliced(1).chopped(1).replace("}}", "}") : value;
}

} // namespace

QString GetDataLinksFolder()
{
    return GetUserDataFolder() + "Data Links";
}

QStringList GetDataLinkFiles(const QString& folder)
{
    return QDir(folder).entryList({"*.udl"}, QDir::Files, QDir::Name | QDir::IgnoreCase);
}

QString ResolveDataLink(const QString& connectionString)
{
    if (!StartsText(DataLinkPrefix, connectionString))
        return connectionString;
    QStringList attributes;
    // Files of other programs begin with a section's name and a comment.
    for (const QString& line : SplitLines(LoadUnicodeTextFromFile(connectionString.sliced(DataLinkPrefix.size())))) {
        if (const QString text = Trim(line); !text.isEmpty() && !text.startsWith(u'[') && !text.startsWith(u';'))
            attributes.append(text.endsWith(u';') ? text.chopped(1) : text);
    }
    return attributes.join(u';');
}

QString WithDriverDefaults(const QString& connectionString)
{
    TConnectionParts parts = TConnectionParts::Parse(connectionString);
    const qsizetype given = parts.Others.size();
    QString driver = parts.Driver;
    for (const TOdbcProvider& provider : parts.DataSource.isEmpty() ? QList<TOdbcProvider>() : GetOdbcProviders()) {
        if (SameText(provider.DataSource, parts.DataSource))
            driver = provider.Driver;
    }
    parts.AddDriverDefaults(driver);
    const QStringList added = parts.Others.sliced(given);
    const bool isClosed = added.isEmpty() || Trim(connectionString).endsWith(u';');
    // The rest stays as it was typed: drivers differ in what they understand.
    return connectionString + (isClosed ? "" : ";") + added.join(u';');
}

TConnectionParts TConnectionParts::Parse(const QString& connectionString)
{
    static const QRegularExpression attribute(R"(([^=;]+)=(\{(?:[^}]|\}\})*+\}|[^;]*))");
    TConnectionParts parts;
    for (const QRegularExpressionMatch& match : attribute.globalMatch(connectionString)) {
        const QString key = Trim(match.captured(1));
        const auto known =
            std::ranges::find_if(Attributes, [&](const auto& entry) { return SameText(key, entry.Key); });
        if (known == std::end(Attributes))
            parts.Others.append(Trim(match.captured()));
        else
            parts.*known->Part = Unbraced(match.captured(2));
    }
    return parts;
}

QString TConnectionParts::ToString() const
{
    QStringList attributes;
    for (const auto& [key, part] : Attributes) {
        if (!(this->*part).isEmpty())
            attributes.append(key + ('=' + Braced(this->*part)));
    }
    attributes += Others;
    return attributes.join(u';');
}

void TConnectionParts::AddDriverDefaults(const QString& driverName)
{
    if (!ContainsText(driverName, u"postgres") && !ContainsText(driverName, u"psqlodbc"))
        return;
    for (const QString wanted : PostgreSQLAttributes) {
        const QString key = wanted.first(wanted.indexOf(u'=') + 1);
        if (std::ranges::none_of(Others, [&](const QString& other) { return StartsText(key, other); }))
            Others.append(wanted);
    }
}
