#pragma once

#include <QStringList>

struct sqlite3;

/// A database in memory on the system's SQLite, with none of our code in between: the judge of tests and fuzzers,
/// and the reference of benchmarks. The library is loaded at run time, as in the program.
/// Whatever SQLite refuses raises `EDatabaseError` with its message.
class TBareEngine {
public:
    explicit TBareEngine(const QString& script = {});
    ~TBareEngine();
    Q_DISABLE_COPY_MOVE(TBareEngine)

    /// Runs all statements. Each row comes as its values joined by "|".
    QStringList Run(const QString& script);
    /// The instructions that SQLite compiles the statement to: texts with the same ones mean the same.
    QStringList Program(const QString& statement);
    /// Compiles the statement and drops it.
    void Prepare(const QByteArray& statement);

    static bool IsComplete(const QByteArray& statement);

private:
    void Check(int code) const;

    sqlite3* FHandle = nullptr;
};
