#include "lumbra/ui/settings/NamedLines.h"

#include <QSet>
#include <QStringList>

namespace {

std::optional<QStringList> LinesOf(const TJSONValue& list)
{
    const TJSONValue* content = FindJSONMember(list, "Value");
    const TJSONValue* items = content ? FindJSONMember(*content, "Items") : nullptr;
    if (!items || !items->IsArray())
        return std::nullopt;
    QStringList lines;
    for (const TJSONValue& item : items->GetArray()) {
        if (!item.IsString())
            return std::nullopt;
        lines.append(JSONToString(item));
    }
    return lines;
}

/// String lists look names up without regard to case.
QString NameOf(const QString& line)
{
    return line.section(u'=', 0, 0).toCaseFolded();
}

/// Whole lines are compared wherever that is enough, because a name may hold a "=" itself.
QStringList Merged(const QStringList& base, const QStringList& ours, const QStringList& theirs)
{
    const QSet<QString> baseLines(base.begin(), base.end());
    const QSet<QString> ourLines(ours.begin(), ours.end());
    QStringList written = ours;
    written.removeIf([&](const QString& line) { return baseLines.contains(line); });
    QSet<QString> writtenNames;
    for (const QString& line : written)
        writtenNames.insert(NameOf(line));

    QStringList kept = theirs;
    kept.removeIf([&](const QString& line) {
        return baseLines.contains(line) ? !ourLines.contains(line) : writtenNames.contains(NameOf(line));
    });
    return kept + written;
}

} // namespace

void MergeNamedLines(TJSONValue& ours, const QByteArray& baseText, const TJSONValue& theirs, TJSONAllocator& allocator)
{
    const std::optional<TJSONDocument> base = ParseJSON(baseText);
    const std::optional<QStringList> baseLines = base ? LinesOf(*base) : std::nullopt;
    const std::optional<QStringList> ourLines = LinesOf(ours);
    const std::optional<QStringList> theirLines = LinesOf(theirs);
    if (!ourLines || !theirLines || theirLines == baseLines)
        return;
    TJSONValue& items = ours["Value"]["Items"];
    items.Clear();
    for (const QString& line : Merged(baseLines.value_or(QStringList()), *ourLines, *theirLines))
        items.PushBack(StringToJSON(line, allocator), allocator);
}
