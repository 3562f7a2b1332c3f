#include "lumbra/sql/Splitter.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Tokenizer.h"
#include "platform/rtl/Text.h"

#include <algorithm>
#include <array>
#include <deque>
#include <mutex>

namespace {

/// The ASCII characters at which a statement, a quote, a comment or the text may begin or end.
constexpr auto Delimiters = [] {
    std::array<bool, 128> table{};
    for (const char c : {';', '\'', '"', '`', '[', '-', '/', '\0'})
        table[c] = true;
    return table;
}();

/// The size of the text up to and with its first ";" outside quotes and comments.
std::optional<qsizetype> SizeThroughSemicolon(QStringView text)
{
    const auto isDelimiter = [](QChar c) { return c.unicode() < Delimiters.size() && Delimiters[c.unicode()]; };
    for (auto at = text.begin(); (at = std::find_if(at, text.end(), isDelimiter)) != text.end() && !at->isNull();) {
        const QStringView rest(at, text.end());
        if (*at == u';')
            return at + 1 - text.begin();
        if (IsOpeningQuote(at->unicode()))
            at += QuotedSize(rest).value_or(rest.size());
        else
            at += std::max<qsizetype>(CommentSize(rest), 1);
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
    QStringView word = NextWord(scanner);
    const auto skip = [&](QStringView optional) {
        if (SameText(word, optional))
            word = NextWord(scanner);
    };
    // Any word counts like EXPLAIN: a typing error must not make statements of the trigger's body.
    if (!SameText(word, u"CREATE")) {
        word = NextWord(scanner);
        skip(u"QUERY");
        skip(u"PLAN");
    }
    if (!SameText(word, u"CREATE"))
        return false;
    word = NextWord(scanner);
    skip(u"TEMP");
    skip(u"TEMPORARY");
    return SameText(word, u"TRIGGER");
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
    std::optional<TStatementList> Find(const QString& script)
    {
        const std::lock_guard lock(FLock);
        for (const TStatementList& entry : FEntries) {
            if (entry.GetScript() == script)
                return entry;
        }
        return std::nullopt;
    }

    void Add(const TStatementList& statements)
    {
        const std::lock_guard lock(FLock);
        if (!FEntries.empty() && FEntries.back().GetScript().size() > LargestKeptText)
            FEntries.pop_back();
        FEntries.push_back(statements);
        if (FEntries.size() > Capacity)
            FEntries.pop_front();
    }

private:
    static constexpr size_t Capacity = 64;
    /// 1 MiB. A larger text stays only while it is the newest: an import passes thousands of them.
    static constexpr qsizetype LargestKeptText = 1024 * 1024 / sizeof(QChar);

    std::mutex FLock;
    std::deque<TStatementList> FEntries;
};

} // namespace

TStatementList SplitSQL(const QString& script)
{
    if (script.isEmpty())
        return {};
    const auto trace = TLogging::BeginProc("SplitSQL");
    static TSplitCache cache;
    if (auto cached = cache.Find(script))
        return *std::move(cached);
    const bool mayHoldTrigger = ContainsText(script, u"TRIGGER") && ContainsText(script, u"CREATE");
    TStatementList statements = mayHoldTrigger ? SafeSplitSQL(script) : FastSplitSQL(script);
    cache.Add(statements);
    return statements;
}

TStatementList FastSplitSQL(const QString& script)
{
    const auto trace = TLogging::BeginProc("FastSplitSQL");
    QList<QStringView> pieces;
    for (QStringView rest = script; !rest.isEmpty(); rest = rest.sliced(pieces.last().size()))
        pieces.append(rest.first(SizeThroughSemicolon(rest).value_or(rest.size())));
    return {script, std::move(pieces)};
}

TStatementList SafeSplitSQL(const QString& script)
{
    const auto trace = TLogging::BeginProc("SafeSplitSQL");
    QList<QStringView> pieces;
    QStringView rest = script;
    while (const auto firstToken = TTokenScanner(rest).Next()) {
        if (!pieces.isEmpty())
            rest = QStringView(firstToken->Text.begin(), rest.end());
        const std::optional<qsizetype> size = ClosedStatementSize(rest);
        pieces.append(rest.first(size ? *size : UnfinishedSize(rest)));
        rest = rest.sliced(pieces.last().size());
    }
    if (!rest.isEmpty())
        pieces.append(rest);
    return {script, std::move(pieces)};
}

std::optional<qsizetype> ClosedStatementSize(QStringView text)
{
    const std::optional<qsizetype> size = SizeThroughSemicolon(text);
    return size && BeginsTrigger(text.first(*size)) ? TriggerSize(text) : size;
}

QStringView StatementAt(QStringView script, qsizetype offset)
{
    while (const std::optional<qsizetype> size = ClosedStatementSize(script)) {
        if (offset < *size)
            return script.first(*size);
        script = script.sliced(*size);
        offset -= *size;
    }
    return script;
}
