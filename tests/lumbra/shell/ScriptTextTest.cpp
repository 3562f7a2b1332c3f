#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/common/TypedValues.h"
#include "lumbra/shell/sql/DotCommands.h"
#include "lumbra/shell/sql/ScriptReader.h"
#include "lumbra/sql/Splitter.h"
#include "platform/data/Params.h"
#include "platform/rtl/StringList.h"
#include "tests/support/Testing.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QBuffer>
#include <QLocale>

using testing::ElementsAre;

namespace {

struct TReadScript {
    QStringList Statements;
    bool HasInvalidBytes;
};

TReadScript ReadAll(QByteArray bytes, const TEncoding& encoding = TEncoding::UTF8())
{
    QBuffer stream(&bytes);
    stream.open(QIODevice::ReadOnly);
    TScriptReader reader(stream, encoding);
    QStringList all;
    for (TStatementList statements; !(statements = reader.ReadStatements()).isEmpty();)
        all += statements.ToStringList();
    return {all, reader.HasInvalidBytes()};
}

QVariant ValueSetBy(const QString& command)
{
    TParams params;
    ExecuteDotCommand(command, params);
    return params.GetCount() == 1 ? params[0].GetValue() : QVariant("(not set)");
}

} // namespace

TEST(ScriptReader, GivesTheSameStatementsWhereverABlockEnds)
{
    const QStringList statements{"insert into t values('ä;''𝄞');", " -- a;b\n/* ; */ select 1;",
                                 "\ncreate trigger g after insert on t begin delete from t; select 2; end;",
                                 " select [;"};
    for (const TEncoding& encoding : {TEncoding::UTF8(), TEncoding::UTF16BE()}) {
        const QByteArray tail = encoding.GetBytes(statements.join(QString()));
        const qsizetype unit = encoding.GetBytes(u" ").size();
        for (qsizetype cut = 0; cut < tail.size(); cut += unit) {
            const qsizetype room = TStringBuffer::BlockSize - encoding.GetPreamble().size() - cut;
            const QString filler = QString(room / unit - 1, u' ') + u';';
            const TReadScript read = ReadAll(encoding.GetPreamble() + encoding.GetBytes(filler) + tail, encoding);
            ASSERT_TRUE(read.Statements == QStringList{filler} + statements) << cut;
            ASSERT_FALSE(read.HasInvalidBytes) << cut;
        }
    }
}

TEST(ScriptReader, TellsOfBytesThatAreNoTextAndReadsOn)
{
    const TReadScript inside = ReadAll("select 'caf\xE9'; select 2;");
    EXPECT_THAT(inside.Statements, ElementsAre("select 'caf\uFFFD';", " select 2;"));
    EXPECT_TRUE(inside.HasInvalidBytes);
    EXPECT_TRUE(ReadAll("select 1; -- \xC3").HasInvalidBytes);
    EXPECT_FALSE(ReadAll("select 'caf\xE9';", TEncoding::Windows1252()).HasInvalidBytes);
}

TEST(ScriptReader, FindsABeginButNotThatOfATrigger)
{
    const TTempFolder folder;
    const QByteArray longValue = "insert into t values('" + QByteArray(3'000'000, ';') + "');";
    const QByteArray trigger =
        "create trigger g after insert on t" + QByteArray(TStringBuffer::BlockSize, ' ') + "begin select 1; end;";
    const std::pair<QByteArray, bool> cases[] = {{"BEGIN", true},
                                                 {longValue + "/* now */ begin immediate;", true},
                                                 {trigger + "select 'x;begin;'", false},
                                                 {"", false}};
    for (const auto& [script, expected] : cases)
        EXPECT_EQ(SQLScriptHasTransaction(folder.Write("s.sql", script), TEncoding::UTF8()), expected);
    EXPECT_THROW(SQLScriptHasTransaction(folder.Path("none.sql"), TEncoding::UTF8()), EStreamError);
}

TEST(ScriptText, ALineWithADotIsACommandOnlyOutsideLiteralsAndComments)
{
    const std::pair<QString, QStringList> cases[] = {
        {"select 1;\r\n  .reset params\nselect 1.5", {"select 1;", ".reset params", "select 1.5"}},
        {"select 'a\n.b';\n.x", {"select 'a\n.b';", ".x"}},
        {"/*\n.net\ndelete from t; */ select 2;", {"/*\n.net\ndelete from t; */ select 2;"}},
        {"-- it's\n.a\r.b\n; -- end", {".a", ".b"}}};
    for (const auto& [script, expected] : cases) {
        QStringList entries;
        for (const QStringView entry : SplitScript(script))
            entries.append(entry.toString());
        EXPECT_EQ(entries, expected);
    }
}

TEST(ScriptText, TheStatementAtAPlaceIsCutFromTheWholeText)
{
    // "|" marks the place.
    const std::pair<QString, QString> cases[] = {
        {"insert into log values('old;|delete from t;')", "insert into log values('old;delete from t;')"},
        {"select 1;| select 2; select 3", " select 2;"},
        {"select 1|; select 2", "select 1;"},
        {"create trigger g after insert on t begin select 1;| delete from t; end; select 2",
         "create trigger g after insert on t begin select 1; delete from t; end;"},
        {"select 1;|", ""}};
    for (const auto& [marked, expected] : cases)
        EXPECT_EQ(StatementAt(QString(marked).remove(u'|'), marked.indexOf(u'|')).toString(), expected);
}

TEST(ScriptText, DotCommandsReadNumbersAsSQLDoesAndPromptsAsTheLocaleDoes)
{
    const auto restore = qScopeGuard([former = QLocale()] { QLocale::setDefault(former); });
    QLocale::setDefault(QLocale::German);
    EXPECT_EQ(ValueSetBy(".set param :a = 1.5;"), QVariant(1.5));
    EXPECT_EQ(ValueSetBy(".SET PARAM :a = -2.5"), QVariant(-2.5));
    EXPECT_EQ(ValueSetBy(".set param :a = 9007199254740993").toString(), "9007199254740993");
    EXPECT_EQ(ValueSetBy(".set param :a = null"), QVariant());
    EXPECT_EQ(ValueSetBy(".set other :a = 1"), "(not set)");
    EXPECT_RAISES(ValueSetBy(".set param :a : = 1"), Exception, "Extended syntax error");

    const std::pair<QString, QVariant> typed[] = {
        {"null", {}}, {"'12'", "12"},     {"x'0A0B'", QByteArray("\x0A\x0B")}, {"007", "007"}, {"0x1F", "0x1F"},
        {"0,5", 0.5}, {"1.500", "1.500"}, {"3000000000", 3'000'000'000LL},     {"12", 12},     {"", ""}};
    for (const auto& [text, expected] : typed) {
        EXPECT_EQ(TextToVariant(text), expected) << text;
        EXPECT_EQ(TextToVariant(text).typeId(), expected.typeId()) << text;
    }
}

TEST(ShellFiles, AreKnownByNameOrContent)
{
    const TTempFolder folder;
    RunShell(folder.Path("data.bin"), "create table t(a);");
    EXPECT_TRUE(IsDatabaseFile(folder.Path("data.bin")));
    EXPECT_TRUE(IsDatabaseFile(folder.Path("NEW.SQLITE")));
    EXPECT_FALSE(IsDatabaseFile(folder.Write("notes.txt", "SQLite")));
    EXPECT_EQ(BuildDatabaseFileFilter(),
              "SQLite database files (*.db, *.db3, *.sqlite)|*.db;*.db3;*.sqlite|All files (*.*)|*.*");
    EXPECT_TRUE(LibraryExportsSymbol(SampleExtensionPath(), "sample_init"));
    EXPECT_FALSE(LibraryExportsSymbol(SampleExtensionPath(), "other_init"));
    EXPECT_FALSE(LibraryExportsSymbol(folder.Path("notes.txt"), "sample_init"));
}

TEST(ShellFiles, TheRecentListKeepsTenNamesThatDifferInCase)
{
    TStringList list;
    for (const QChar name : QString("abcdefghijAc"))
        AddToRecentList(name, list);
    EXPECT_EQ(list.Lines().join(QString()), "cAjihgfedb");
}
