#pragma once

#include "lumbra/sqlite/DatabaseTypes.h"
#include "lumbra/sqlite/driver/Driver.h"

#include <QByteArray>

class TDLSQLiteDatabase;

/// The file has kept its key, but the connection may go on writing with the new one: SQLCipher 4 takes no other while
/// it is open.
class EKeyLeftBehind : public ESQLiteException {
public:
    explicit EKeyLeftBehind(const ESQLiteException& failure) : ESQLiteException(failure) {}
};

/// Changes the encryption key of one schema. Libraries report success for files that they have left as they were,
/// and after a failure they go on writing with the new key; so nothing is begun that could not be taken back, and
/// another connection tells what has become of the file. Failures are ESQLiteException: file and connection then
/// have the key that they had before, but for EKeyLeftBehind.
class TKeyChange {
public:
    /// The connection's statements have been reset, and its workers pause.
    TKeyChange(TDLSQLiteDatabase& database, const TOpenSchema& schema);

    /// Encrypts the file anew, or chooses the key of an empty one.
    void Rekey(const QByteArray& key);
    /// For a file that has this key already, or is empty.
    void SetKey(const QByteArray& key);
    /// For an empty file only: the library would misread any other.
    void SetCipher(const QString& setting, const QString& value);

private:
    bool IsEmpty();
    void CheckNoTransaction() const;
    void CheckWayBack() const;
    void EncryptAnew(const QByteArray& key);
    bool HasTaken(const QByteArray& key, int witness);
    int UseKey(const QByteArray& key);
    int ReadAsOther(const QByteArray& key) const;
    int Run(const QString& sql) const;
    ESQLiteException NotChanged(int result) const;

    TDLSQLiteDatabase& FDatabase;
    const TSQLite3Driver& FDriver;
    const TOpenSchema FSchema;
    const QByteArray FFormerKey;
};
