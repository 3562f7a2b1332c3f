#include "lumbra/sqlite/driver/RawConnection.h"

#include "lumbra/core/values/DataCompare.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QCollator>

namespace {

template <Qt::CaseSensitivity Sensitivity>
int CompareByLocale(QStringView a, QStringView b)
{
    // A collator belongs to one thread, and the query workers sort too.
    thread_local const QCollator collator = [] {
        QCollator created;
        created.setCaseSensitivity(Sensitivity);
        return created;
    }();
    return collator.compare(a, b);
}

/// Numbers stand before all other texts: mixing the two orders would not be transitive, and SQLite would
/// lose rows in an index that is built on it.
int CompareNumericStrings(QStringView a, QStringView b)
{
    const std::optional<double> left = TryStrToFloat(a);
    const std::optional<double> right = TryStrToFloat(b);
    if (left && right)
        return CompareThreeWay(*left, *right);
    if (left || right)
        return left ? -1 : 1;
    return CompareByLocale<Qt::CaseInsensitive>(a, b);
}

template <int (*Compare)(QStringView, QStringView)>
int Collation(void*, int sizeA, const void* a, int sizeB, const void* b) noexcept
{
    const auto text = [](const void* data, int size) {
        return QStringView(static_cast<const char16_t*>(data), size / qsizetype(sizeof(char16_t)));
    };
    return Compare(text(a, sizeA), text(b, sizeB));
}

auto CollationNamed(const char* name)
{
    if (qstricmp(name, "NUMERICSTRING") == 0)
        return Collation<CompareNumericStrings>;
    if (qstricmp(name, "IUNICODE") == 0)
        return Collation<CompareByLocale<Qt::CaseSensitive>>;
    return Collation<CompareByLocale<Qt::CaseInsensitive>>;
}

} // namespace

TRawConnection::TRawConnection(const TSQLite3Driver& driver, const TOpenRequest& request)
    : FDriver(driver), FHandle(nullptr, driver.sqlite3_close), FGenericCollations(request.GenericCollations)
{
    // SQLite knows the name of a database in memory only in small letters.
    const QString fileName = IsMemoryDatabase(request.FileName) ? LowerCase(request.FileName) : request.FileName;
    sqlite3* db = nullptr;
    // One thread at a time uses a connection, and interrupting it from another needs no mutex.
    const int result =
        driver.sqlite3_open_v2(fileName.toUtf8().constData(), &db, request.Flags | SQLITE_OPEN_NOMUTEX, nullptr);
    FHandle.reset(db);
    driver.sqlite3drv_check_error_msg(db, result);

    // Older libraries don't know this switch; they are used all the same.
    driver.sqlite3_db_config(db, SQLITE_DBCONFIG_DEFENSIVE, 1, static_cast<int*>(nullptr));
    driver.sqlite3_enable_load_extension(db, 0);
    driver.sqlite3_collation_needed(db, this, CollationNeededCallback);
    if (!request.EncryptionKey.isEmpty())
        ApplyKey(request.EncryptionKey);
}

void TRawConnection::ApplyKey(const QByteArray& key)
{
    if (!FDriver.sqlite3_key && !FDriver.sqlite3_key_v2)
        throw ESQLiteException(Localize("SQLite library does not support encryption."));
    const int size = int(key.size());
    const int result = FDriver.sqlite3_key ? FDriver.sqlite3_key(Handle(), key.constData(), size)
                                           : FDriver.sqlite3_key_v2(Handle(), "main", key.constData(), size);
    FDriver.sqlite3drv_check_error_msg(Handle(), result);
}

void TRawConnection::CollationNeededCallback(void* self, sqlite3* db, int, const char* name) noexcept
{
    const auto& connection = *static_cast<const TRawConnection*>(self);
    // Where none is installed, SQLite itself reports the missing collation.
    if (connection.FGenericCollations)
        connection.FDriver.sqlite3_create_collation(db, name, SQLITE_UTF16_ALIGNED, nullptr, CollationNamed(name));
}

bool IsMemoryDatabase(const QString& fileName)
{
    return SameText(fileName, ":memory:");
}

bool IsLockedCode(int resultCode)
{
    return resultCode == SQLITE_BUSY || resultCode == SQLITE_LOCKED;
}
