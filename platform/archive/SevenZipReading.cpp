#include "platform/archive/SevenZip.h"

#include "platform/archive/SevenZipLibrary.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/PendingFile.h"
#include "platform/rtl/Streams.h"

#include <QDir>

#include <numeric>
#include <sys/stat.h>

using namespace SevenZip;

namespace {

const char* Describe(TItemResult result)
{
    switch (result) {
    case TItemResult::ChecksumError: return "wrong checksum";
    case TItemResult::Unavailable:
    case TItemResult::CutShort: return "unexpected end of data";
    case TItemResult::DataAfterEnd: return "data after the end";
    case TItemResult::NotAnArchive:
    case TItemResult::HeaderError: return "broken header";
    default: return "data error";
    }
}

QList<int> IndexesBelow(int count)
{
    QList<int> indexes(count);
    std::iota(indexes.begin(), indexes.end(), 0);
    return indexes;
}

} // namespace

/// The library's archive object, and the answers to the questions that it asks while it opens and extracts.
class T7zInArchive::TReader {
public:
    /// Without ChooseTarget, the items are only tested.
    struct TDestination {
        TTargetChooser ChooseTarget = {};
        /// The item whose target was chosen last is complete and correct.
        std::function<void()> ItemDone = {};
    };

    explicit TReader(const T7zInArchive& owner) : FOwner(owner) {}

    void Open(std::shared_ptr<QIODevice> device, const QString& name);
    void Close()
    {
        FArchive.reset();
        FSubArchiveName.reset();
    }
    int ItemCount() const;
    /// A text must be passed to TakeText.
    TVariant Property(int index, TProperty property) const;
    bool Flag(int index, TProperty property) const { return Property(index, property).Boolean != 0; }
    void Extract(QList<int> indexes, const TDestination& destination);

    std::optional<QString> Password;
    std::function<std::optional<QString>()> AskPassword;
    T7zProgressHandler OnProgress;

private:
    class TCallback;

    IInArchive& Archive() const;
    QString RequirePassword();
    [[noreturn]] void RaiseWrongPassword() const;
    [[noreturn]] void RaiseItemFailure(int index, TItemResult result) const;

    const T7zInArchive& FOwner;
    TCallbackContext FContext;
    TReference<IInArchive> FArchive;
    QString FName;
    /// Set while the library opens an archive inside the archive.
    std::optional<QString> FSubArchiveName;
    bool FPasswordWasNeeded = false;
};

class T7zInArchive::TReader::TCallback final
    : public TImplements<IArchiveExtractCallback, IArchiveOpenCallback, IArchiveOpenVolumeCallback,
                         IArchiveOpenSetSubArchiveName, ICryptoGetTextPassword> {
public:
    explicit TCallback(TReader& reader, TDestination destination = {})
        : FReader(reader), FContext(reader.FContext), FDestination(std::move(destination))
    {}

    TResult SetTotal(const std::uint64_t*, const std::uint64_t*) noexcept override { return Ok; }
    TResult SetCompleted(const std::uint64_t*, const std::uint64_t*) noexcept override { return Ok; }
    TResult PrepareOperation(TExtractMode) noexcept override { return Ok; }

    TResult SetTotal(std::uint64_t total) noexcept override
    {
        FContext.Total = total;
        return Ok;
    }

    TResult SetCompleted(const std::uint64_t* done) noexcept override
    {
        return FContext.ReportProgress(FReader.OnProgress, done);
    }

    TResult SetSubArchiveName(const wchar_t* name) noexcept override
    {
        return FContext.Shielded([&] { FReader.FSubArchiveName = QString::fromWCharArray(name); });
    }

    TResult GetProperty(TProperty property, TVariant* value) noexcept override
    {
        return FContext.Shielded([&] {
            if (property == TProperty::Name && FReader.FSubArchiveName)
                *value = TextValue(*FReader.FSubArchiveName);
        });
    }

    // An archive is one file: there is never a further volume.
    TResult GetStream(const wchar_t*, IInStream** volume) noexcept override
    {
        *volume = nullptr;
        return No;
    }

    TResult GetPassword(wchar_t** password) noexcept override
    {
        return FContext.Shielded([&] { *password = NewText(FReader.RequirePassword()); });
    }

    TResult GetStream(std::uint32_t item, ISequentialOutStream** stream, TExtractMode mode) noexcept override
    {
        *stream = nullptr;
        FItem = static_cast<int>(item);
        FTarget = nullptr;
        return FContext.Shielded([&] {
            // After a failure the library goes on announcing items; none of them may replace a file.
            FContext.RaiseFailure();
            if (mode == TExtractMode::Extract && (FTarget = FDestination.ChooseTarget(FItem)))
                *stream = NewOutStream(*FTarget, FContext).release();
        });
    }

    // The only place where damage shows: the extraction as a whole reports success all the same.
    TResult SetOperationResult(TItemResult result) noexcept override
    {
        return FContext.Shielded([&] {
            FContext.RaiseFailure();
            if (result != TItemResult::Good)
                FReader.RaiseItemFailure(FItem, result);
            if (FTarget && FDestination.ItemDone)
                FDestination.ItemDone();
        });
    }

private:
    TReader& FReader;
    TCallbackContext& FContext;
    TDestination FDestination;
    int FItem = 0;
    QIODevice* FTarget = nullptr;
};

void T7zInArchive::TReader::Open(std::shared_ptr<QIODevice> device, const QString& name)
{
    Close();
    FName = name;
    FPasswordWasNeeded = false;

    const TReference<IArchiveOpenCallback> callback(new TCallback(*this));
    TReference<IInArchive> archive = FOwner.FPlugin->CreateArchive<IInArchive>(FOwner.ClassID);
    const std::uint64_t onlyAtTheStart = 0;
    const TResult result =
        archive->Open(NewInStream(std::move(device), FContext).get(), &onlyAtTheStart, callback.get());
    FContext.RaiseFailure();
    if (result == No && FPasswordWasNeeded)
        RaiseWrongPassword();
    if (result == No)
        throw EArchiveDamaged(Format("\"%s\" is damaged, cut short or not a 7z archive", FName));
    Check(result);
    FArchive = std::move(archive);
}

IInArchive& T7zInArchive::TReader::Archive() const
{
    Assert(FArchive != nullptr, "No archive is open");
    return *FArchive;
}

int T7zInArchive::TReader::ItemCount() const
{
    std::uint32_t count = 0;
    Check(Archive().GetNumberOfItems(&count));
    return static_cast<int>(count);
}

TVariant T7zInArchive::TReader::Property(int index, TProperty property) const
{
    CheckIndex(index, ItemCount());
    TVariant value;
    Check(Archive().GetProperty(index, property, &value));
    return value;
}

void T7zInArchive::TReader::Extract(QList<int> indexes, const TDestination& destination)
{
    std::sort(indexes.begin(), indexes.end());
    const std::vector<std::uint32_t> items(indexes.begin(), std::unique(indexes.begin(), indexes.end()));
    for (const std::uint32_t item : items)
        CheckIndex(item, ItemCount());

    const TReference<IArchiveExtractCallback> callback(new TCallback(*this, destination));
    const bool testOnly = !destination.ChooseTarget;
    const TResult result =
        Archive().Extract(items.data(), static_cast<std::uint32_t>(items.size()), testOnly, callback.get());
    FContext.RaiseFailure();
    Check(result);
}

QString T7zInArchive::TReader::RequirePassword()
{
    FPasswordWasNeeded = true;
    if (!Password && AskPassword)
        Password = AskPassword();
    if (!Password)
        throw EArchivePassword(Format("\"%s\" needs a password", FName));
    return *Password;
}

void T7zInArchive::TReader::RaiseWrongPassword() const
{
    throw EArchivePassword(Format("The password does not open \"%s\"", FName));
}

void T7zInArchive::TReader::RaiseItemFailure(int index, TItemResult result) const
{
    const QString item = TakeText(Property(index, TProperty::Path));
    if (result == TItemResult::UnsupportedMethod)
        throw EArchiveError(Format("\"%s\" in \"%s\" is packed with an unsupported method", item, FName));
    if (result == TItemResult::WrongPassword || Flag(index, TProperty::IsEncrypted))
        RaiseWrongPassword();
    throw EArchiveDamaged(Format("\"%s\" is damaged: %s in \"%s\"", FName, Describe(result), item));
}

T7zInArchive::T7zInArchive(const QString& library) : T7zArchive(library), FReader(std::make_unique<TReader>(*this)) {}

T7zInArchive::~T7zInArchive() = default;

void T7zInArchive::SetArchivePassword(const QString& password)
{
    FReader->Password = password;
}

void T7zInArchive::SetPasswordHandler(std::function<std::optional<QString>()> handler)
{
    FReader->AskPassword = std::move(handler);
}

void T7zInArchive::SetProgressHandler(T7zProgressHandler handler)
{
    FReader->OnProgress = std::move(handler);
}

void T7zInArchive::OpenArchiveFile(const QString& fileName)
{
    FReader->Open(OpenForReading(fileName), fileName);
}

void T7zInArchive::OpenArchiveStream(QIODevice& stream)
{
    FReader->Open(Borrowed(stream), "archive stream");
}

void T7zInArchive::CloseArchive()
{
    FReader->Password.reset();
    FReader->Close();
}

int T7zInArchive::ItemCount() const
{
    return FReader->ItemCount();
}

QString T7zInArchive::ItemPath(int index) const
{
    return CheckedItemPath(TakeText(FReader->Property(index, TProperty::Path)));
}

QString T7zInArchive::ItemName(int index) const
{
    return ItemPath(index).section('/', -1);
}

qint64 T7zInArchive::ItemSize(int index) const
{
    return static_cast<qint64>(FReader->Property(index, TProperty::Size).UInt64);
}

bool T7zInArchive::ItemIsFolder(int index) const
{
    return FReader->Flag(index, TProperty::IsFolder);
}

void T7zInArchive::TestArchive()
{
    TestSelectedItems(IndexesBelow(ItemCount()));
}

void T7zInArchive::TestSelectedItems(QList<int> indexes)
{
    FReader->Extract(std::move(indexes), {});
}

void T7zInArchive::ExtractOneItem(int index, QIODevice& target)
{
    ExtractSelectedItems({index}, [&](int) { return &target; });
}

void T7zInArchive::ExtractSelectedItems(QList<int> indexes, const TTargetChooser& chooseTarget)
{
    FReader->Extract(std::move(indexes), {chooseTarget});
}

void T7zInArchive::ExtractAllItems(const TTargetChooser& chooseTarget)
{
    ExtractSelectedItems(IndexesBelow(ItemCount()), chooseTarget);
}

void T7zInArchive::ExtractToFolder(const QString& folder)
{
    QMap<int, QString> files;
    for (int index = 0; index < ItemCount(); ++index) {
        if (ItemIsFolder(index) || FReader->Flag(index, TProperty::IsAnti))
            continue;
        const std::uint32_t attributes = FReader->Property(index, TProperty::Attributes).UInt32;
        const std::uint32_t type = attributes & HasUnixMode ? attributes >> UnixModeShift & S_IFMT : 0;
        if (type != 0 && type != S_IFREG)
            RefuseLink(ItemPath(index));
        files.insert(index, QDir(folder).filePath(ItemPath(index)));
    }

    std::optional<TPendingFile> file;
    const auto beginFile = [&](int index) {
        CreateFolder(QFileInfo(files[index]).path());
        return &file.emplace(files[index], "extracting").File();
    };
    FReader->Extract(files.keys(), {beginFile, [&] { file->Commit(); }});
}
