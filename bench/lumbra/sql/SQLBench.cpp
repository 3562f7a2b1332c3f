#include "bench/support/Comparison.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/Splitter.h"
#include "platform/rtl/Exceptions.h"
#include "tests/support/engine/BareEngine.h"

namespace {

constexpr qint64 ScriptCharacters = 100'000'000;
constexpr qint64 ParsedStatements = 5'000;

const QString Insert = "INSERT INTO orders(id, customer, note, total) VALUES (%1, 'Customer %1', "
                       "'It''s urgent; call back before noon', %1.25);\n";

QByteArrayList ToUtf8(const QStringList& statements)
{
    QByteArrayList bytes;
    for (const QString& statement : statements)
        bytes += statement.toUtf8();
    return bytes;
}

void CompareSplitting(const QString& name, const QString& firstStatement)
{
    QString script = firstStatement;
    QByteArrayList statements{firstStatement.toUtf8()};
    while (script.size() < ScaledSize(ScriptCharacters)) {
        const QString insert = Insert.arg(statements.size());
        script += insert;
        statements += insert.toUtf8();
    }
    Compare({.Name = name,
             .Ours = [&] { Assert(SplitSQL(script).size() == statements.size() + 1); },
             .Reference = [&] { Assert(std::all_of(statements.cbegin(), statements.cend(), TBareEngine::IsComplete)); },
             // A large text stays in the cache only until the next new one.
             .Prepare = [name, round = 0]() mutable { SplitSQL(QString("SELECT %1").arg(++round) + name); }});
}

void CompareParsing(const QString& name, const QString& pattern, bool (*analyse)(const QString&))
{
    TBareEngine engine("CREATE TABLE customers(id INTEGER PRIMARY KEY, name TEXT, city TEXT);"
                       "CREATE TABLE orders(id INTEGER PRIMARY KEY, customer, note, total)");
    QStringList statements;
    for (qint64 i = 0; i < ScaledSize(ParsedStatements); ++i)
        statements += pattern.arg(i);
    const QByteArrayList bytes = ToUtf8(statements);
    Compare({.Name = name,
             .Ours = [&] { Assert(std::all_of(statements.cbegin(), statements.cend(), analyse)); },
             .Reference =
                 [&] {
                     for (const QByteArray& statement : bytes)
                         engine.Prepare(statement);
                 }});
}

bool Parses(const QString& sql)
{
    return TSQLiteParser::GetParser(sql)->GetSuccessful();
}

bool IsInsert(const QString& sql)
{
    return TSQLiteParser::GetParser(sql)->GetMainSQLCommand() == scInsert;
}

} // namespace

int main()
{
    CompareSplitting("split 100 MB of INSERTs / sqlite3_complete", "BEGIN;");
    CompareSplitting("split 100 MB of INSERTs and a trigger / sqlite3_complete",
                     "CREATE TRIGGER r AFTER INSERT ON orders BEGIN SELECT 1; END;");
    CompareParsing("parse 5,000 CREATE TABLE / prepare",
                   "CREATE TABLE t%1(id INTEGER PRIMARY KEY, name VARCHAR(40) NOT NULL DEFAULT '' COLLATE NOCASE, "
                   "price DECIMAL(10, 2) CHECK(price >= 0), customer INT REFERENCES customers(id) ON DELETE CASCADE, "
                   "created TEXT DEFAULT CURRENT_TIMESTAMP, UNIQUE(name, customer))",
                   Parses);
    CompareParsing(
        "parse 5,000 SELECT / prepare",
        "SELECT c.name, count(*) AS n, sum(o.total) * 1.2 FROM customers c LEFT JOIN orders o ON o.customer = "
        "c.id WHERE c.city IN ('Rome', 'Oslo') AND o.id > %1 GROUP BY c.name ORDER BY n DESC LIMIT 10",
        Parses);
    CompareParsing("tell the kind of 5,000 INSERT / prepare", Insert, IsInsert);
}
