#pragma once

#include "lumbra/sqlite/driver/Driver.h"
#include "lumbra/sqlite/statements/StatementInfo.h"

/// A pragma that gives a schema its encryption key, or its cipher another setting.
struct TKeyPragma {
    enum class TKind {
        /// Says which key the file has, or is to have once it holds something.
        Key,
        /// Encrypts the file anew.
        Rekey,
        CipherSetting
    };

    TKind Kind = TKind::Key;
    /// Empty for "main".
    QString Schema;
    QByteArray Key;
    /// Name and value of a cipher's setting.
    QString Setting = {};
    QString Value = {};
};

/// SQLite obeys such a pragma while it still reads the statement, even if that is an EXPLAIN, or proves to be wrong
/// at the next word. While this object lives, these pragmas are prepared without any effect, and Caught tells what
/// the last one asked for, in SQLite's own reading.
class TKeyPragmaCatcher {
public:
    Q_DISABLE_COPY_MOVE(TKeyPragmaCatcher)
    /// Leaves a connection alone whose statement cannot be such a pragma.
    TKeyPragmaCatcher(const TSQLite3Driver& driver, sqlite3* db, const TStatementInfo& info);
    ~TKeyPragmaCatcher();

    const std::optional<TKeyPragma>& Caught() const { return FCaught; }

private:
    static int Authorize(void* self, int action, const char* name, const char* value, const char* schema,
                         const char* trigger) noexcept;

    const TSQLite3Driver& FDriver;
    sqlite3* FDatabase;
    std::optional<TKeyPragma> FCaught;
};
