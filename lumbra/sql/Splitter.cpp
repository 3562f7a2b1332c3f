#include "lumbra/sql/Splitter.h"

#include "lumbra/core/Logging.h"
#include "lumbra/sql/Tokenizer.h"
#include "platform/rtl/Text.h"

#include <deque>
#include <mutex>

namespace {

/// The size of the text up to and with its first ";" outside quotes and comments.
std::optional<qsizetype> SizeThroughSemicolon(QStringView text)
{
    for (qsizetype i = 0; i < text.size() && !text[i].isNull();) {
        const char16_t c = text[i].unicode();
        if (c == u';')
            return i + 1;
        if (IsOpeningQuote(c))
            i += QuotedSize(text.sliced(i)).value_or(text.size() - i);
        else if (c == u'-' || c == u'/')
            i += std::max<qsizetype>(CommentSize(text.sliced(i)), 1);
        else
            ++i;
    }
    return std::nullopt;
}

/// Empty at the end of the text.
QStringView NextWord(TTokenScanner& scanner)
{
    const auto span = scanner.Next();
    return span ? span->Text : QStringView();
}

bool BeginsTrigger(QStringView statement)
{
    TTokenScanner scanner(statement);
    const QStringView first = NextWord(scanner);
    const QStringView second = NextWord(scanner);
    if (SameText(first, u"CREATE") && SameText(second, u"TRIGGER"))
        return true;
    const bool temporary = SameText(first, u"CREATE") && (SameText(second, u"TEMP") || SameText(second, u"TEMPORARY"));
    const bool explained = SameText(second, u"CREATE");
    return (temporary || explained) && SameText(NextWord(scanner), u"TRIGGER");
}

/// A trigger ends at an END that stands alone between two semicolons; the END of a CASE never does.
std::optional<qsizetype> TriggerSize(QStringView text)
{
    qsizetype size = 0;
    while (const auto part = SizeThroughSemicolon(text.sliced(size))) {
        TTokenScanner scanner(text.sliced(size, *part));
        size += *part;
        if (SameText(NextWord(scanner), u"END") && NextWord(scanner) == u";")
            return size;
    }
    return std::nullopt;
}

/// The size of a statement that no ";" ends: through its last token, or all the text from an unclosed quote on.
qsizetype UnfinishedSize(QStringView text)
{
    qsizetype size = 0;
    for (TTokenScanner scanner(text); const auto span = scanner.Next();) {
        if (!span->IsQuoted && IsOpeningQuote(span->Text[0].unicode()))
            return text.size();
        size = span->Text.end() - text.begin();
    }
    return size;
}

/// The statements of the scripts that were split last. Finding a script does not renew it.
class TSplitCache {
public:
    std::optional<QStringList> Find(const QString& text)
    {
        const std::lock_guard lock(FLock);
        for (const TEntry& entry : FEntries) {
            if (entry.Text == text)
                return entry.Statements;
        }
        return std::nullopt;
    }

    void Add(const QString& text, const QStringList& statements)
    {
        const std::lock_guard lock(FLock);
        if (!FEntries.empty() && FEntries.back().Text.size() > LargestKeptText)
            FEntries.pop_back();
        FEntries.push_back({text, statements});
        if (FEntries.size() > Capacity)
            FEntries.pop_front();
    }

private:
    static constexpr size_t Capacity = 64;
    /// 1 MiB. A larger text stays only while it is the newest: an import passes thousands of them.
    static constexpr qsizetype LargestKeptText = 1024 * 1024 / sizeof(QChar);

    struct TEntry {
        QString Text;
        QStringList Statements;
    };

    std::mutex FLock;
    std::deque<TEntry> FEntries;
};

} // namespace

QStringList SplitSQL(const QString& text)
{
    if (text.isEmpty())
        return {};
    const auto trace = TLogging::BeginProc("SplitSQL");
    static TSplitCache cache;
    if (auto cached = cache.Find(text))
        return *std::move(cached);
    const bool mayHoldTrigger = ContainsText(text, u"TRIGGER") && ContainsText(text, u"CREATE");
    QStringList statements = mayHoldTrigger ? SafeSplitSQL(text) : FastSplitSQL(text);
    cache.Add(text, statements);
    return statements;
}

QStringList FastSplitSQL(QStringView text)
{
    const auto trace = TLogging::BeginProc("FastSplitSQL");
    QStringList statements;
    while (!text.isEmpty()) {
        const qsizetype size = SizeThroughSemicolon(text).value_or(text.size());
        statements.append(text.first(size).toString());
        text = text.sliced(size);
    }
    return statements;
}

QStringList SafeSplitSQL(QStringView text)
{
    const auto trace = TLogging::BeginProc("SafeSplitSQL");
    QStringList statements;
    while (const auto firstToken = TTokenScanner(text).Next()) {
        if (!statements.isEmpty())
            text = QStringView(firstToken->Text.begin(), text.end());
        const auto finished = BeginsTrigger(text) ? TriggerSize(text) : SizeThroughSemicolon(text);
        const qsizetype size = finished ? *finished : UnfinishedSize(text);
        statements.append(text.first(size).toString());
        text = text.sliced(size);
    }
    if (!text.isEmpty())
        statements.append(text.toString());
    return statements;
}
