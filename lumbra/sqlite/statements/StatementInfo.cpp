#include "lumbra/sqlite/statements/StatementInfo.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sql/KeyMasking.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"

namespace {

/// From the tokens, because SQLite takes more forms of a pragma than the grammar does.
void ReadPragma(const QList<TTokenInfo>& tokens, TStatementInfo& info)
{
    const auto word = [&](qsizetype index) { return tokens.value(index).CurrentString; };
    const qsizetype name = word(2) == u"." ? 3 : 1;
    info.PragmaName = LowerCase(UnquoteIdentifier(word(name)));
    if (!QStringList{"=", "==", "("}.contains(word(name + 1)))
        return;
    const QString value = word(name + 2);
    const bool hasSign = value == u"-" || value == u"+";
    info.PragmaValue = hasSign ? (value == u"-" ? value : QString()) + word(name + 3) : UnquoteIdentifier(value);
}

/// A quoted name does not count: names from a database are always quoted, and could be chosen to match.
bool CallsLoadExtension(const TSQLiteParser& parser)
{
    const QList<TTokenInfo>& tokens = parser.GetTokens();
    const auto isCall = [](const TTokenInfo& name, const TTokenInfo& next) {
        return SameText(name.CurrentString, "load_extension") && next.CurrentString == u"(";
    };
    return std::adjacent_find(tokens.begin(), tokens.end(), isCall) != tokens.end();
}

/// The commands that their first word tells, and of which nothing more has to be known. A dump has millions of them.
std::optional<TSQLCommand> PlainCommand(QStringView sql)
{
    switch (SQLiteScanner().Scan(sql, 0).Kind) {
    case sym::Select: return scSelect;
    case sym::Insert:
    case sym::Replace: return scInsert;
    case sym::Update: return scUpdate;
    case sym::Delete: return scDelete;
    default: return std::nullopt;
    }
}

QStringView After(QStringView text, QStringView end, qsizetype from)
{
    const qsizetype position = text.indexOf(end, from);
    return position < 0 ? QStringView() : text.sliced(position + end.size());
}

} // namespace

TStatementInfo::TStatementInfo(QString sql) : SQL(std::move(sql)), MaskedSQL(MaskKeys(SQL))
{
    LoadsExtension = ContainsText(SQL, u"load_extension") && CallsLoadExtension(*TSQLiteParser::GetParser(SQL));
    if (const std::optional<TSQLCommand> command = PlainCommand(SQL)) {
        Command = *command;
        return;
    }
    const ISQLiteParser parser = TSQLiteParser::GetParser(SQL);
    Command = parser->GetMainSQLCommand();
    switch (Command) {
    case scSavepoint:
    case scRelease:
    case scRollback: SavepointName = UnquoteIdentifier(parser->GetSavepointName()); break;
    case scAttach: AttachKey = parser->GetEncryptionKey(); break;
    case scPragma: ReadPragma(parser->GetTokens(), *this); break;
    default: break;
    }
}

bool HoldsStatement(QStringView sql)
{
    while (!sql.isEmpty()) {
        if (sql.front() <= u' ' || sql.front() == u';')
            sql = sql.sliced(1);
        else if (sql.startsWith(u"--"))
            sql = After(sql, u"\n", 2);
        else if (sql.startsWith(u"/*"))
            sql = After(sql, u"*/", 2);
        else
            return true;
    }
    return false;
}

QString StripTerminators(const QString& sql)
{
    QString text = Trim(sql);
    while (text.endsWith(u';'))
        text = TrimRight(text.chopped(1));
    return text;
}

QString AbbreviateSQL(const QString& sql)
{
    constexpr qsizetype ShownLines = 5;
    const QStringList lines = SplitLines(Trim(sql));
    return Trim(lines.mid(0, ShownLines).join(CrLf)) + (lines.size() > ShownLines ? "..." : "");
}
