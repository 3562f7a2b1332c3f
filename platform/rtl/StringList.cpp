#include "platform/rtl/StringList.h"

#include "platform/rtl/Text.h"

#include <algorithm>
#include <numeric>

namespace {

bool Precedes(const QString& a, const QString& b)
{
    return CompareText(a, b) < 0;
}

QStringList SplitAtCommas(QStringView text)
{
    if (text.isEmpty())
        return {};
    QStringList items{QString()};
    bool quoted = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (quoted && text.sliced(i).startsWith(u"\"\""))
            items.last() += text[++i];
        else if (c == u'"' && (quoted || items.last().isEmpty()))
            quoted = !quoted;
        else if (c == u',' && !quoted)
            items.append(QString());
        else
            items.last() += c;
    }
    return items;
}

} // namespace

QStringList SplitLines(QStringView text)
{
    QStringList lines;
    while (!text.isEmpty()) {
        const auto end = std::find_if(text.begin(), text.end(), [](QChar c) { return c == u'\r' || c == u'\n'; });
        lines.append(QStringView(text.begin(), end).toString());
        text = QStringView(end, text.end());
        text = text.mid(text.startsWith(u"\r\n") ? 2 : 1);
    }
    return lines;
}

TStringList::~TStringList()
{
    AnnounceDestruction();
    OnChange = nullptr;
    Clear();
}

void TStringList::EndUpdate()
{
    if (FUpdateDepth > 0 && --FUpdateDepth == 0 && std::exchange(FChangePending, false))
        Changed();
}

QString TStringList::Get(int index) const
{
    CheckIndex(index, Count());
    return FLines[index];
}

void TStringList::Put(int index, const QString& line)
{
    CheckUnsorted();
    CheckIndex(index, Count());
    FLines[index] = line;
    Changed();
}

void TStringList::SetLines(const QStringList& lines)
{
    Update([this, copy = lines] {
        Clear();
        AddStrings(copy);
    });
}

int TStringList::Add(const QString& line)
{
    return AddLine(line, {});
}

int TStringList::AddObject(const QString& line, QObject* object)
{
    return AddLine(line, {.Object = object});
}

void TStringList::AddStrings(const QStringList& lines)
{
    Update([this, copy = lines] {
        for (const QString& line : copy)
            Add(line);
    });
}

void TStringList::Insert(int index, const QString& line)
{
    CheckUnsorted();
    CheckIndex(index, Count() + 1);
    InsertLine(index, line, {});
}

void TStringList::Delete(int index)
{
    CheckIndex(index, Count());
    FLines.removeAt(index);
    Release(FAttachments.takeAt(index).Object);
    Changed();
}

void TStringList::Clear()
{
    if (IsEmpty())
        return;
    FLines.clear();
    for (const TAttachment& attachment : std::exchange(FAttachments, {}))
        Release(attachment.Object);
    Changed();
}

void TStringList::Assign(const TStringList& source)
{
    if (&source == this)
        return;
    Update([&] {
        Clear();
        for (int i = 0; i < source.Count(); ++i)
            AddLine(source.Get(i), {FOwnsObjects ? nullptr : source.GetObject(i), source.GetNumber(i)});
    });
}

int TStringList::IndexOf(const QString& line) const
{
    if (FSorted) {
        const int index = LowerBound(line);
        return index < Count() && CompareText(FLines[index], line) == 0 ? index : -1;
    }
    for (int i = 0; i < Count(); ++i) {
        if (CompareText(FLines[i], line) == 0)
            return i;
    }
    return -1;
}

QObject* TStringList::GetObject(int index) const
{
    CheckIndex(index, Count());
    return FAttachments[index].Object;
}

void TStringList::SetObject(int index, QObject* object)
{
    if (GetObject(index) == object)
        return;
    Release(std::exchange(FAttachments[index].Object, object));
    Changed();
}

qint64 TStringList::GetNumber(int index) const
{
    CheckIndex(index, Count());
    return FAttachments[index].Number;
}

void TStringList::SetNumber(int index, qint64 number)
{
    if (GetNumber(index) == number)
        return;
    FAttachments[index].Number = number;
    Changed();
}

QString TStringList::GetText() const
{
    return IsEmpty() ? QString() : FLines.join(CrLf) + CrLf;
}

void TStringList::SetText(const QString& text)
{
    SetLines(SplitLines(text));
}

QString TStringList::GetCommaText() const
{
    QStringList items;
    for (const QString& line : FLines) {
        // A single empty line must not read back as no line.
        const bool needsQuotes = line.contains(u',') || line.contains(u'"') || (line.isEmpty() && Count() == 1);
        items.append(needsQuotes ? QuotedStr(line, u'"') : line);
    }
    return items.join(u',');
}

void TStringList::SetCommaText(const QString& text)
{
    SetLines(SplitAtCommas(text));
}

QString TStringList::GetName(int index) const
{
    const QString line = Get(index);
    return line.contains(u'=') ? line.section(u'=', 0, 0) : QString();
}

int TStringList::IndexOfName(const QString& name) const
{
    // Not through GetName: a name that holds a "=" itself must find the line that SetValue made for it.
    const QString start = name + u'=';
    for (int i = 0; i < Count(); ++i) {
        if (CompareText(QStringView(FLines[i]).left(start.size()), start) == 0)
            return i;
    }
    return -1;
}

QString TStringList::GetValue(const QString& name) const
{
    const int index = IndexOfName(name);
    return index < 0 ? QString() : FLines[index].sliced(name.size() + 1);
}

void TStringList::SetValue(const QString& name, const QString& value)
{
    const int index = IndexOfName(name);
    const QString line = name + u'=' + value;
    if (value.isEmpty()) {
        if (index >= 0)
            Delete(index);
    } else if (index < 0) {
        Add(line);
    } else if (FLines[index] != line) {
        FLines[index] = line;
        Changed();
    }
}

void TStringList::SetSorted(bool value)
{
    if (std::exchange(FSorted, value) != value && value)
        Sort();
}

void TStringList::Sort()
{
    std::vector<int> order(FLines.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return Precedes(FLines.at(a), FLines.at(b)); });
    if (std::is_sorted(order.begin(), order.end()))
        return;
    const QStringList lines = FLines;
    const QList<TAttachment> attachments = FAttachments;
    for (int i = 0; i < Count(); ++i) {
        FLines[i] = lines[order[i]];
        FAttachments[i] = attachments[order[i]];
    }
    Changed();
}

int TStringList::LowerBound(const QString& line) const
{
    return int(std::lower_bound(FLines.begin(), FLines.end(), line, Precedes) - FLines.begin());
}

int TStringList::AddLine(const QString& line, TAttachment attachment)
{
    const int index = FSorted ? LowerBound(line) : Count();
    const bool duplicate = index < Count() && CompareText(FLines[index], line) == 0;
    if (!duplicate) {
        InsertLine(index, line, attachment);
        return index;
    }
    if (attachment.Object != FAttachments[index].Object)
        Release(attachment.Object);
    return index;
}

void TStringList::InsertLine(int index, const QString& line, TAttachment attachment)
{
    FLines.insert(index, line);
    FAttachments.insert(index, attachment);
    Changed();
}

void TStringList::Release(QObject* object) const
{
    if (FOwnsObjects)
        delete object;
}

void TStringList::CheckUnsorted() const
{
    if (FSorted)
        throw EListError("Operation not allowed on sorted list");
}

void TStringList::Update(const std::function<void()>& changes)
{
    BeginUpdate();
    try {
        changes();
    } catch (...) {
        EndUpdate();
        throw;
    }
    EndUpdate();
}

void TStringList::Changed()
{
    if (FUpdateDepth > 0)
        FChangePending = true;
    else
        OnChange(this);
}
