#pragma once

#include "lumbra/sqlite/driver/Driver.h"

#include <atomic>

/// For how long a statement waits for another program's lock.
inline constexpr int BusyTimeoutMs = 3000;
/// Reads just so much that SQLite finds out whether the file is a database, and whether the key fits.
inline constexpr char ProbeSQL[] = "select name from sqlite_master limit 0, 0";

struct TOpenRequest {
    QString FileName;
    int Flags = SQLITE_OPEN_READONLY;
    /// Empty for a plain file.
    QByteArray EncryptionKey = {};
    bool GenericCollations = false;
};

/// An sqlite3 handle with the set-up that all our connections share: the key, protection against crafted
/// files and collations on demand. It classifies nothing and fires no events, so any one thread may use it.
/// Failures are ESQLiteException.
class TRawConnection {
public:
    Q_DISABLE_COPY_MOVE(TRawConnection)

    TRawConnection(const TSQLite3Driver& driver, const TOpenRequest& request);

    sqlite3* Handle() const { return FHandle.get(); }
    /// Whether a collation that SQLite does not know is made up when a statement asks for it.
    void SetGenericCollations(bool value) { FGenericCollations = value; }

private:
    void ApplyKey(const QByteArray& key);
    static void CollationNeededCallback(void* self, sqlite3* db, int textRepresentation, const char* name) noexcept;

    const TSQLite3Driver& FDriver;
    std::unique_ptr<sqlite3, decltype(TSQLite3EntryPoints::sqlite3_close)> FHandle;
    std::atomic<bool> FGenericCollations;
};

bool IsMemoryDatabase(const QString& fileName);
/// True for the result codes which say that another connection is in the way.
bool IsLockedCode(int resultCode);
