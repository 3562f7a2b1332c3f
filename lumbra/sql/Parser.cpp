#include "lumbra/sql/Parser.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Extensions.h"
#include "lumbra/sql/KeyMasking.h"
#include "lumbra/sql/grammar/HelperParser.h"
#include "lumbra/sql/grammar/LenientParse.h"
#include "lumbra/sql/grammar/Scanner.h"
#include "platform/rtl/Text.h"

namespace {

constexpr QStringView LoadExtensionName = u"load_extension";

/// The parsers of the texts asked for last. When it is full, its places are reused in turn.
class TParserCache {
public:
    ISQLiteParser Get(const QString& sql)
    {
        for (const ISQLiteParser& parser : FParsers) {
            if (parser->GetSQL() == sql)
                return parser;
        }
        auto parser = std::make_shared<const TSQLiteParser>(sql);
        if (sql.size() > LongestText || HoldsKey(sql))
            return parser;
        if (FParsers.size() < Capacity)
            return FParsers.emplace_back(std::move(parser));
        FRotation = (FRotation + 1) % Capacity;
        return FParsers[FRotation] = std::move(parser);
    }

private:
    static constexpr std::size_t Capacity = 64;
    static constexpr qsizetype LongestText = 1024 * 1024 / sizeof(QChar);

    std::vector<ISQLiteParser> FParsers;
    std::size_t FRotation = 0;
};

bool IsLoadExtensionToken(const TSQLiteBaseParser& parser, const TSymbol& symbol)
{
    return symbol.Kind == sym::Ident && SameText(parser.TextOf(symbol), LoadExtensionName);
}

bool BeginsWith(std::span<const TSymbol> symbols, std::initializer_list<int> kinds)
{
    return symbols.size() >= kinds.size() && std::equal(kinds.begin(), kinds.end(), symbols.begin(),
                                                        [](int kind, const TSymbol& s) { return kind == s.Kind; });
}

} // namespace

TSQLiteParser::TSQLiteParser(QString sql) : FSQL(std::move(sql)) {}

TSQLiteParser::~TSQLiteParser() = default;

ISQLiteParser TSQLiteParser::GetParser(const QString& sql)
{
    thread_local TParserCache cache;
    return cache.Get(Trim(sql));
}

void TSQLiteParser::SetSQL(const QString& sql)
{
    if (sql == FSQL)
        return;
    FSQL = sql;
    FParsed.reset();
    FTokens.reset();
}

const TSQLiteBaseParser& TSQLiteParser::Parsed() const
{
    if (!FParsed)
        FParsed = ParseLeniently(FSQL);
    return *FParsed;
}

const QString& TSQLiteParser::GetPreprocessedSQL() const
{
    return Parsed().GetSource();
}

bool TSQLiteParser::GetSuccessful() const
{
    return Parsed().GetSuccessful();
}

QString TSQLiteParser::GetErrorMessage() const
{
    return Parsed().GetErrorMessage();
}

QString TSQLiteParser::GetFriendlyErrorMessage() const
{
    return Parsed().GetFriendlyErrorMessage();
}

const QList<TTokenInfo>& TSQLiteParser::GetTokens() const
{
    if (!FTokens) {
        QList<TTokenInfo> tokens;
        for (const TSymbol& symbol : Parsed().GetSymbols()) {
            const QStringView text = Parsed().TextOf(symbol);
            tokens.append({sym::TTerminal(symbol.Kind), UpperCase(text), text.toString(), symbol.Pos, symbol.Len});
        }
        FTokens = std::move(tokens);
    }
    return *FTokens;
}

const TSQLStmtList& TSQLiteParser::GetSQLList() const
{
    return Parsed().GetSQLList();
}

/// The connection asks for the kind of every statement, and a script may hold millions of these.
std::optional<TSQLCommand> TSQLiteParser::DataChangeCommand() const
{
    switch (SQLiteScanner().Scan(FSQL, 0).Kind) {
    case sym::Insert:
    case sym::Replace: return scInsert;
    case sym::Update: return scUpdate;
    case sym::Delete: return scDelete;
    default: return std::nullopt;
    }
}

TSQLCommand TSQLiteParser::GetSQLCommand() const
{
    const TSQLStmt* first = FirstAs<TSQLStmt>();
    return first ? first->SQLCommand : DataChangeCommand().value_or(scUnknown);
}

TSQLCommand TSQLiteParser::GetMainSQLCommand() const
{
    const auto* with = FirstAs<TWithStmt>();
    if (!with)
        return GetSQLCommand();
    return with->MainStmt ? with->MainStmt->SQLCommand : scUnknown;
}

const TSQLStmt* TSQLiteParser::GetMainStmt() const
{
    if (const auto* with = FirstAs<TWithStmt>())
        return with->MainStmt.get();
    return GetSQLList().empty() ? nullptr : GetSQLList().front().get();
}

QString TSQLiteParser::GetSavepointName() const
{
    const auto* statement = FirstAs<TNamedSavepointStmt>();
    return statement ? statement->SavepointName : QString();
}

QString TSQLiteParser::GetDatabaseName() const
{
    if (const auto* attach = FirstAs<TAttachStmt>())
        return attach->DatabaseName;
    const auto* detach = FirstAs<TDetachStmt>();
    return detach ? detach->DatabaseName : QString();
}

std::optional<QByteArray> TSQLiteParser::GetEncryptionKey() const
{
    const auto* attach = FirstAs<TAttachStmt>();
    return attach ? attach->EncryptionKey : std::nullopt;
}

bool TSQLiteParser::IsWithoutRowID() const
{
    const auto* table = FirstAs<TCreateTableStmt>();
    return table && table->WithoutRowid;
}

QString TSQLiteParser::GetPrimaryKeyColumns() const
{
    QStringList names;
    if (const auto* table = FirstAs<TCreateTableStmt>()) {
        for (const auto& column : table->PrimaryKeyColumns)
            names += QuoteIdentifierIfNeeded(column->ColumnName);
    }
    return names.join(u';');
}

QStringList TSQLiteParser::GetParams() const
{
    QStringList params;
    for (const TSymbol& symbol : Parsed().GetSymbols()) {
        if (symbol.Kind == sym::BindParam)
            params += Parsed().TextOf(symbol).toString();
    }
    return params;
}

bool TSQLiteParser::IsLoadExtension() const
{
    if (!ContainsText(FSQL, LoadExtensionName))
        return false;
    const std::span<const TSymbol> symbols = Parsed().GetSymbols();
    return std::any_of(symbols.begin(), symbols.end(),
                       [this](const TSymbol& symbol) { return IsLoadExtensionToken(Parsed(), symbol); });
}

void TSQLiteParser::GetExtensionInfo(TExtensionList& extensions) const
{
    const TSQLiteBaseParser& parser = Parsed();
    const auto valueOf = [&parser](const TSymbol& literal) {
        return UnquoteIdentifier(parser.TextOf(literal).toString());
    };
    for (std::span<const TSymbol> rest = parser.GetSymbols(); !rest.empty(); rest = rest.subspan(1)) {
        // In 'lib' || name the literal is not the file, and would be loaded in its place at the next opening.
        const bool namesFile = BeginsWith(rest.subspan(1), {sym::OpenParen, sym::StringLiteral, sym::CloseParen}) ||
                               BeginsWith(rest.subspan(1), {sym::OpenParen, sym::StringLiteral, sym::Comma});
        if (!IsLoadExtensionToken(parser, rest[0]) || !namesFile)
            continue;
        const std::span<const TSymbol> arguments = rest.subspan(2);
        const bool hasEntryPoint = BeginsWith(arguments.subspan(1), {sym::Comma, sym::StringLiteral, sym::CloseParen});
        const QString entryPoint = hasEntryPoint ? valueOf(arguments[2]) : QString();
        extensions.Add(std::make_unique<TSQLiteExtension>(valueOf(arguments[0]), entryPoint));
    }
}

std::unique_ptr<TSQLStmt> TryParseSQL(const QString& sql, QString& message)
{
    const auto trace = TLogging::BeginProc("TryParseSQL");
    const std::unique_ptr<TSQLiteBaseParser> parser = ParseLeniently(sql);
    message = parser->GetErrorMessage();
    return parser->TakeSingleStatement();
}

std::unique_ptr<TSQLStmt> ParseSQLStatement(const QString& sql)
{
    QString message;
    return TryParseSQL(sql, message);
}

std::unique_ptr<TSQLStmt> ParseSQL(const QString& sql)
{
    QString message;
    std::unique_ptr<TSQLStmt> statement = TryParseSQL(sql, message);
    if (!statement)
        FailParsing(message);
    return statement;
}
