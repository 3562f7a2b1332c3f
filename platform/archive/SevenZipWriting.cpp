#include "platform/archive/SevenZip.h"

#include "platform/archive/SevenZipLibrary.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/PendingFile.h"

#include <QDirIterator>
#include <QThread>

#include <sys/stat.h>

using namespace SevenZip;

namespace {

/// Each further pair takes some 700 MB more.
constexpr int MaxThreads = 2;
constexpr quint32 OrdinaryFileMode = S_IFREG | 0644;
constexpr quint32 OrdinaryFolderMode = S_IFDIR | 0755;

/// Steps of 100 ns since 1601.
TVariant FileTimeOf(const QDateTime& moment)
{
    if (!moment.isValid())
        return {};
    constexpr qint64 MillisecondsBefore1970 = 11'644'473'600'000;
    constexpr qint64 StepsPerMillisecond = 10'000;
    return NumberValue(TKind::FileTime, (moment.toMSecsSinceEpoch() + MillisecondsBefore1970) * StepsPerMillisecond);
}

TVariant PropertyOf(const T7zBatchItem& item, TProperty property)
{
    const bool isFolder = S_ISDIR(item.Mode);
    switch (property) {
    case TProperty::Path: return TextValue(item.Path);
    case TProperty::IsFolder: return BooleanValue(isFolder);
    case TProperty::IsAnti: return BooleanValue(item.IsAnti);
    case TProperty::Size: return NumberValue(TKind::UInt64, item.Size);
    case TProperty::Attributes:
        return NumberValue(TKind::UInt32,
                           (isFolder ? FolderAttribute : FileAttribute) | HasUnixMode | item.Mode << UnixModeShift);
    case TProperty::CreationTime: return FileTimeOf(item.CreationTime);
    case TProperty::LastWriteTime: return FileTimeOf(item.LastWriteTime);
    default: return {};
    }
}

std::shared_ptr<QIODevice> OpenSource(const T7zBatchItem& item)
{
    if (const auto* fileName = std::get_if<QString>(&item.Source))
        return OpenForReading(*fileName);
    QIODevice& stream = *std::get<QIODevice*>(item.Source);
    if (!stream.seek(0))
        throw EStreamError(Format("Cannot rewind the stream of \"%s\"", item.Path));
    return Borrowed(stream);
}

/// All at once, because each call to the library replaces the settings before it.
void ApplySettings(IOutArchive& archive, const QMap<QString, std::variant<quint32, bool>>& settings)
{
    std::vector<std::wstring> names;
    std::vector<const wchar_t*> namePointers;
    std::vector<TVariant> values;
    names.reserve(settings.size());
    for (const auto& [name, value] : settings.asKeyValueRange()) {
        namePointers.push_back(names.emplace_back(WideText(name)).c_str());
        const bool* flag = std::get_if<bool>(&value);
        values.push_back(flag ? BooleanValue(*flag) : NumberValue(TKind::UInt32, std::get<quint32>(value)));
    }
    void* object = nullptr;
    Check(archive.QueryInterface(ISetProperties::Id, &object));
    const TReference<ISetProperties> setter(static_cast<ISetProperties*>(object));
    Check(setter->SetProperties(namePointers.data(), values.data(), static_cast<std::uint32_t>(values.size())));
}

} // namespace

/// Answers the library's questions while it writes one archive.
class T7zOutArchive::TUpdate final : public TImplements<IArchiveUpdateCallback, ICryptoGetTextPassword2> {
public:
    TUpdate(const T7zOutArchive& archive, TCallbackContext& context) : FArchive(archive), FContext(context) {}

    TResult SetTotal(std::uint64_t total) noexcept override
    {
        FContext.Total = total;
        return Ok;
    }

    TResult SetCompleted(const std::uint64_t* done) noexcept override
    {
        return FContext.ReportProgress(FArchive.FOnProgress, done);
    }

    TResult GetUpdateItemInfo(std::uint32_t, std::int32_t* hasNewData, std::int32_t* hasNewProperties,
                              std::uint32_t* oldIndex) noexcept override
    {
        *hasNewData = *hasNewProperties = 1;
        *oldIndex = UINT32_MAX;
        return Ok;
    }

    TResult GetProperty(std::uint32_t item, TProperty property, TVariant* value) noexcept override
    {
        return FContext.Shielded([&] { *value = PropertyOf(FArchive.FBatchList[item], property); });
    }

    TResult GetStream(std::uint32_t item, ISequentialInStream** stream) noexcept override
    {
        return FContext.Shielded(
            [&] { *stream = NewInStream(OpenSource(FArchive.FBatchList[item]), FContext).release(); });
    }

    TResult SetOperationResult(std::int32_t) noexcept override { return Ok; }

    TResult GetPassword(std::int32_t* isDefined, wchar_t** password) noexcept override
    {
        *isDefined = !FArchive.FPassword.isEmpty();
        return FContext.Shielded([&] { *password = NewText(FArchive.FPassword); });
    }

private:
    const T7zOutArchive& FArchive;
    TCallbackContext& FContext;
};

T7zOutArchive::T7zOutArchive(const QString& library) : T7zArchive(library)
{
    SetArchiveProperty("mt", static_cast<quint32>(std::min(MaxThreads, QThread::idealThreadCount())));
}

void T7zOutArchive::AddItem(T7zBatchItem item)
{
    item.Path = CheckedItemPath(item.Path);
    FBatchList.append(std::move(item));
}

void T7zOutArchive::AddFileItem(const QString& fileName, const QString& path)
{
    struct stat status {};
    if (stat(QFile::encodeName(fileName).constData(), &status) != 0) {
        const QString cause = qt_error_string(errno);
        throw EStreamError(Format("Cannot open file \"%s\". %s", fileName, cause));
    }
    if (!S_ISREG(status.st_mode))
        throw EStreamError(Format("\"%s\" is not a file", fileName));
    AddItem({path, fileName, status.st_size, QDateTime::fromSecsSinceEpoch(status.st_mtime), status.st_mode,
             QFileInfo(fileName).birthTime()});
}

void T7zOutArchive::AddStreamItem(QIODevice& stream, const QString& path, const QDateTime& lastWriteTime)
{
    AddItem({path, &stream, stream.size(), lastWriteTime, OrdinaryFileMode});
}

void T7zOutArchive::AddFolderItem(const QString& path, const QDateTime& lastWriteTime)
{
    AddItem({path, {}, 0, lastWriteTime, OrdinaryFolderMode});
}

void T7zOutArchive::AddFolderFiles(const QString& folder, const QString& path, const QString& wildcards, TDepth depth)
{
    const QDir root(folder);
    if (!root.exists() || !root.isReadable())
        throw EStreamError(Format("Cannot read the folder \"%s\"", folder));
    QDirIterator files(folder, wildcards.split(';', Qt::SkipEmptyParts), QDir::Files | QDir::Hidden,
                       depth == TDepth::WithSubfolders ? QDirIterator::Subdirectories : QDirIterator::NoIteratorFlags);
    const QString prefix = path.isEmpty() ? path : path + '/';
    while (files.hasNext()) {
        const QFileInfo file = files.nextFileInfo();
        AddFileItem(file.filePath(), prefix + root.relativeFilePath(file.absoluteFilePath()));
    }
}

void T7zOutArchive::SetArchiveProperty(const QString& name, std::variant<quint32, bool> value)
{
    FProperties.insert(name.toLower(), value);
}

void T7zOutArchive::SaveArchiveToFile(const QString& fileName)
{
    TPendingFile file(fileName, "packing");
    SaveArchiveToStream(file.File());
    file.Commit();
}

void T7zOutArchive::SaveArchiveToStream(QIODevice& stream)
{
    TCallbackContext context;
    const TReference<IOutStream> target = NewOutStream(stream, context);
    const TReference<IArchiveUpdateCallback> update(new TUpdate(*this, context));
    const TReference<IOutArchive> archive = FPlugin->CreateArchive<IOutArchive>(ClassID);
    ApplySettings(*archive, FProperties);

    const auto count = static_cast<std::uint32_t>(FBatchList.size());
    const TResult result = archive->UpdateItems(target.get(), count, update.get());
    context.RaiseFailure();
    Check(result);
}
