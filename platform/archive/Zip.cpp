#include "platform/archive/Zip.h"

#include "platform/rtl/PendingFile.h"

#include <archive.h>
#include <archive_entry.h>

#include <array>
#include <clocale>
#include <ctime>
#include <memory>

namespace {

using THandle = std::unique_ptr<archive, decltype(&archive_free)>;

/// libarchive converts names through the thread's locale, and a service's "C" locale knows only ASCII.
class TUtf8Locale {
public:
    TUtf8Locale() : FLocale(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), FFormer(uselocale(FLocale)) {}
    ~TUtf8Locale()
    {
        uselocale(FFormer);
        if (FLocale)
            freelocale(FLocale);
    }
    Q_DISABLE_COPY_MOVE(TUtf8Locale)

private:
    locale_t FLocale;
    locale_t FFormer;
};

la_ssize_t Append(archive* writer, void* target, const void* data, size_t size)
{
    try {
        static_cast<QByteArray*>(target)->append(static_cast<const char*>(data), static_cast<qsizetype>(size));
        return static_cast<la_ssize_t>(size);
    } catch (const std::bad_alloc&) {
        archive_set_error(writer, ENOMEM, "Out of memory");
        return ARCHIVE_FATAL;
    }
}

void CheckWrite(archive* writer, la_ssize_t result)
{
    if (result < ARCHIVE_OK)
        throw EArchiveError(QString("Cannot write the zip archive: ") + archive_error_string(writer));
}

void CheckRead(archive* reader, la_ssize_t result)
{
    if (result < ARCHIVE_OK)
        throw EArchiveDamaged(QString("The zip archive is damaged: ") + archive_error_string(reader));
}

void WriteItem(archive* writer, const TZipItem& item)
{
    constexpr mode_t OrdinaryFile = AE_IFREG | 0644;
    const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> entry(archive_entry_new(), archive_entry_free);
    archive_entry_set_pathname(entry.get(), CheckedItemPath(item.Path).toUtf8().constData());
    archive_entry_set_mode(entry.get(), OrdinaryFile);
    archive_entry_set_size(entry.get(), item.Content.size());
    archive_entry_set_mtime(entry.get(), std::time(nullptr), 0);
    CheckWrite(writer, archive_write_header(writer, entry.get()));
    CheckWrite(writer, archive_write_data(writer, item.Content.constData(), item.Content.size()));
}

TZipItem ReadItem(archive* reader, archive_entry* entry)
{
    TZipItem item{CheckedItemPath(archive_entry_pathname(entry)), {}};
    if (archive_entry_filetype(entry) != AE_IFREG)
        RefuseLink(item.Path);
    if (archive_entry_is_encrypted(entry))
        throw EArchivePassword(QString("The archive item \"%1\" needs a password").arg(item.Path));

    std::array<char, 64 * 1024> buffer;
    while (const la_ssize_t count = archive_read_data(reader, buffer.data(), buffer.size())) {
        CheckRead(reader, count);
        item.Content.append(buffer.data(), count);
    }
    return item;
}

} // namespace

QByteArray ZipToMemory(const QList<TZipItem>& items)
{
    const TUtf8Locale locale;
    QByteArray zip;
    const THandle handle(archive_write_new(), archive_free);
    archive* writer = handle.get();
    CheckWrite(writer, archive_write_set_format_zip(writer));
    // No padding after the end: some readers look for the directory in the very last bytes.
    CheckWrite(writer, archive_write_set_bytes_in_last_block(writer, 1));
    CheckWrite(writer, archive_write_open(writer, &zip, nullptr, Append, nullptr));
    for (const TZipItem& item : items)
        WriteItem(writer, item);
    CheckWrite(writer, archive_write_close(writer));
    return zip;
}

void ZipToFile(const QList<TZipItem>& items, const QString& fileName)
{
    TPendingFile file(fileName, "packing");
    file.Write(ZipToMemory(items));
    file.Commit();
}

QList<TZipItem> UnzipFromMemory(const QByteArray& zip)
{
    const TUtf8Locale locale;
    const THandle handle(archive_read_new(), archive_free);
    archive* reader = handle.get();
    // Through the directory at the end, without which a cut-off archive would just seem to have fewer items.
    CheckRead(reader, archive_read_support_format_zip_seekable(reader));
    CheckRead(reader, archive_read_open_memory(reader, zip.constData(), zip.size()));

    QList<TZipItem> items;
    archive_entry* entry = nullptr;
    for (int result; (result = archive_read_next_header(reader, &entry)) != ARCHIVE_EOF;) {
        CheckRead(reader, result);
        if (archive_entry_filetype(entry) != AE_IFDIR)
            items.append(ReadItem(reader, entry));
    }
    return items;
}
