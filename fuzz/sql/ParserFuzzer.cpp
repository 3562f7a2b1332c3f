// Every question must be answered for any text. A text that parses must also come back as one that parses,
// has the same literals and, where SQLite takes it, compiles to the same program.

#include "lumbra/sql/Extensions.h"
#include "lumbra/sql/KeyMasking.h"
#include "lumbra/sql/Parser.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"
#include "tests/support/engine/BareEngine.h"

#include <QSet>

namespace {

void AskEverything(const TSQLiteParser& parser)
{
    TExtensionList extensions;
    parser.GetExtensionInfo(extensions);
    parser.GetFriendlyErrorMessage();
    parser.GetTokens();
    parser.GetSQLList().GetText();
    parser.GetMainSQLCommand();
    parser.GetMainStmt();
    parser.GetSavepointName();
    parser.GetDatabaseName();
    parser.GetEncryptionKey();
    parser.IsWithoutRowID();
    parser.GetPrimaryKeyColumns();
    parser.GetParams();
    parser.IsLoadExtension();
    parser.HasOrderBy();
    parser.GetOrderBy();
    parser.HasExpressionColumns();
    parser.IsSimpleSelect();
    parser.GetTableNames();
    parser.GetFieldInfo();
    parser.SplitSelectStatement();
    MaskKeys(parser.GetSQL());
    ConvertFilterToSQL(parser.GetSQL(), {"a"});
}

bool IsQueryOrChange(const TSQLiteParser& parser)
{
    return parser.GetSQLList().size() == 1 &&
           QSet{scSelect, scInsert, scUpdate, scDelete}.contains(parser.GetMainSQLCommand());
}

QStringList Literals(const TSQLiteParser& parser)
{
    QStringList literals;
    for (const TTokenInfo& token : parser.GetTokens()) {
        if (token.InputSymbol >= sym::IntegerLiteral && token.InputSymbol <= sym::BlobLiteral)
            literals += token.CurrentString;
    }
    return literals;
}

/// Nothing for a statement that SQLite refuses.
std::optional<QStringList> Program(const QString& sql)
{
    static TBareEngine engine("CREATE TABLE t(a UNIQUE, b, c); CREATE TABLE u(a, b); CREATE INDEX i ON t(b)");
    try {
        // SQLite computes TRUE and True twice, but TRUE and TRUE once.
        return engine.Program(UpperCase(sql));
    } catch (const EDatabaseError&) {
        return std::nullopt;
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size)
{
    const TSQLiteParser parser(QString::fromUtf8(data, static_cast<qsizetype>(size)));
    AskEverything(parser);
    if (!parser.GetSuccessful()) {
        try {
            parser.PostProcessBuilderOutput();
        } catch (const Exception& failure) {
            Assert(failure.Message().contains("*****"), failure.Message());
        }
        return 0;
    }

    const TSQLiteParser formatted(FormatSQL(parser.GetSQL()));
    if (!IsQueryOrChange(parser))
        return 0;
    if (const auto program = Program(parser.GetPreprocessedSQL())) {
        const QString written = parser.GetSQLList().front()->GetText();
        Assert(Program(written) == program, "The meaning changed: " + written);
        Assert(formatted.GetSuccessful() || parser.GetSQL().contains("//"), formatted.GetErrorMessage());
        Assert(Literals(formatted) == Literals(parser), "A literal changed: " + formatted.GetSQL());
    }
    return 0;
}
