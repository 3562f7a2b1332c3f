#pragma once

#include "platform/archive/Archive.h"

#include <QDateTime>
#include <QIODevice>
#include <QMap>
#include <QUuid>

#include <functional>
#include <memory>
#include <optional>
#include <variant>

namespace SevenZip {
class T7zPlugin;
}

/// Where Debian keeps the library, which is loaded at run time.
QString Default7zLibrary();

/// Bytes done and in all. It is called on the library's threads, one call at a time; an exception that it raises
/// stops the work and reaches the caller.
using T7zProgressHandler = std::function<void(qint64 done, qint64 total)>;

/// The class identifier by which the library knows its 7z format.
inline constexpr QUuid Format7z{0x23170F69, 0x40C1, 0x278A, 0x10, 0, 0, 0x01, 0x10, 0x07, 0, 0};

/// What reading and writing share: the library, which each object loads for itself, and the format that it is to use.
/// A library that cannot be used raises EArchiveError.
class T7zArchive {
public:
    /// Counts from the next archive that is opened or saved.
    QUuid ClassID = Format7z;

    /// The library tells these two of its first format only, which is 7z.
    QString Name() const;
    QString Extension() const;

protected:
    explicit T7zArchive(const QString& library);
    ~T7zArchive();

    const std::unique_ptr<SevenZip::T7zPlugin> FPlugin;
};

/// Reads 7z archives; one thread at a time. Only broken content raises EArchiveDamaged. A missing or wrong password
/// raises EArchivePassword, a failing file EStreamError, and anything else EArchiveError.
class T7zInArchive : public T7zArchive {
public:
    /// The device that an item is written to, which stays the caller's; null passes the item over.
    using TTargetChooser = std::function<QIODevice*(int index)>;

    explicit T7zInArchive(const QString& library = Default7zLibrary());
    ~T7zInArchive();

    /// Needed before opening when the names are encrypted too. CloseArchive forgets it.
    void SetArchivePassword(const QString& password);
    /// Asked when a password is needed and none is set.
    void SetPasswordHandler(std::function<std::optional<QString>()> handler);
    void SetProgressHandler(T7zProgressHandler handler);

    void OpenArchiveFile(const QString& fileName);
    /// The stream must live until the archive is closed.
    void OpenArchiveStream(QIODevice& stream);
    void CloseArchive();

    int ItemCount() const;
    /// With "/" between its parts. A path that could lead out of a target folder raises EArchiveError.
    QString ItemPath(int index) const;
    QString ItemName(int index) const;
    qint64 ItemSize(int index) const;
    bool ItemIsFolder(int index) const;

    /// Reads everything through and checks it, without writing anything.
    void TestArchive();
    void TestSelectedItems(QList<int> indexes);
    void ExtractOneItem(int index, QIODevice& target);
    /// `chooseTarget` is called on the library's threads.
    void ExtractSelectedItems(QList<int> indexes, const TTargetChooser& chooseTarget);
    void ExtractAllItems(const TTargetChooser& chooseTarget);
    /// Each file replaces an older one only once it is complete and its checksum is right. An archive with a link or
    /// an unsafe path is refused before anything is written. Anti-items are passed over.
    void ExtractToFolder(const QString& folder);

private:
    class TReader;

    std::unique_ptr<TReader> FReader;
};

/// One item of an archive that is to be written.
struct T7zBatchItem {
    QString Path = {};
    /// A file's name, or a stream that stays the caller's; a folder has neither.
    std::variant<QString, QIODevice*> Source = {};
    qint64 Size = 0;
    QDateTime LastWriteTime = {};
    /// As in struct stat.
    quint32 Mode = 0;
    /// Stored only with the archive's property "tc".
    QDateTime CreationTime = {};
    /// The item has no content, and tells that a file of its path was deleted.
    bool IsAnti = false;
};

/// Writes 7z archives; one thread at a time. It packs with at most four threads, since it runs beside a database
/// server. A failing file raises EStreamError, anything else EArchiveError.
class T7zOutArchive : public T7zArchive {
public:
    enum class TDepth { ThisFolder, WithSubfolders };

    explicit T7zOutArchive(const QString& library = Default7zLibrary());

    /// An item with all its properties as given.
    void AddItem(T7zBatchItem item);
    /// A missing file raises: an archive without it would look like a good one.
    void AddFileItem(const QString& fileName, const QString& path);
    /// The stream must live until the archive is saved, and is read from its start.
    void AddStreamItem(QIODevice& stream, const QString& path,
                       const QDateTime& lastWriteTime = QDateTime::currentDateTime());
    /// A folder as an item of its own, which is how an empty one gets into an archive.
    void AddFolderItem(const QString& path, const QDateTime& lastWriteTime = QDateTime::currentDateTime());
    /// The files that match one of the wildcards ("*.a;*.b", without regard to case), below `path` in the archive.
    void AddFolderFiles(const QString& folder, const QString& path, const QString& wildcards, TDepth depth);
    void ClearItems() { FBatchList.clear(); }

    /// From 0 (stored) to 9.
    void SetCompressionLevel(quint32 level) { SetArchiveProperty("x", level); }
    /// A setting by 7-Zip's own name, such as "he" to encrypt the names too.
    void SetArchiveProperty(const QString& name, std::variant<quint32, bool> value);
    void SetArchivePassword(const QString& password) { FPassword = password; }
    void SetProgressHandler(T7zProgressHandler handler) { FOnProgress = std::move(handler); }

    /// The file gets its name only when it is complete.
    void SaveArchiveToFile(const QString& fileName);
    void SaveArchiveToStream(QIODevice& stream);

private:
    class TUpdate;

    QList<T7zBatchItem> FBatchList;
    QMap<QString, std::variant<quint32, bool>> FProperties;
    QString FPassword;
    T7zProgressHandler FOnProgress;
};
