#pragma once

// What reading and writing 7z archives share. Only this room includes it.

#include "platform/archive/SevenZip.h"
#include "platform/archive/SevenZipInterfaces.h"

#include <atomic>
#include <bit>
#include <mutex>
#include <string>

namespace SevenZip {

struct TReleaser {
    void operator()(IUnknown* object) const { object->Release(); }
};

/// One reference to an object that the library may hold too.
template <class T>
using TReference = std::unique_ptr<T, TReleaser>;

/// Raises EArchiveError for anything but Ok.
void Check(TResult result);

/// The library's characters are 32 bits wide, but hold UTF-16 units.
std::wstring WideText(const QString& text);
/// A text that the library will free.
wchar_t* NewText(const QString& text);
/// Frees the text in a value that the library filled; empty for another kind of value.
QString TakeText(const TVariant& value);
/// With a text that the library will free.
TVariant TextValue(const QString& text);
TVariant BooleanValue(bool value);
TVariant NumberValue(TKind kind, std::uint64_t value);

/// The loaded library. Every object made by it must be released before it is destroyed.
class T7zPlugin {
public:
    explicit T7zPlugin(const QString& fileName);

    template <class TInterface>
    TReference<TInterface> CreateArchive(QUuid classId) const
    {
        const auto format = std::bit_cast<TGuid>(classId);
        void* object = nullptr;
        Check(FCreateObject(&format, &TInterface::Id, &object));
        return TReference<TInterface>(static_cast<TInterface*>(object));
    }

    QString HandlerText(THandlerProperty property) const;

private:
    std::unique_ptr<void, int (*)(void*)> FHandle;
    TResult (*FCreateObject)(const TGuid* format, const TGuid* interface, void** object) = nullptr;
    TResult (*FGetHandlerProperty)(THandlerProperty property, TVariant* value) = nullptr;
};

/// What the callbacks of an archive share. The library calls them from its own threads, and no exception may pass
/// through it: the first one is kept, stops the work, and is raised when the library's call has returned.
class TCallbackContext {
public:
    template <class TBody>
    TResult Shielded(TBody&& body) noexcept
    {
        try {
            body();
            return Ok;
        } catch (...) {
            const std::lock_guard lock(FMutex);
            if (!FFailure)
                FFailure = std::current_exception();
            return Aborted;
        }
    }

    /// Must precede any look at the library's result, which may show a failed read as damage.
    void RaiseFailure();
    TResult ReportProgress(const T7zProgressHandler& handler, const std::uint64_t* done) noexcept;

    std::atomic<std::uint64_t> Total = 0;

private:
    std::mutex FMutex;
    std::mutex FProgressMutex;
    std::exception_ptr FFailure;
};

/// Counts the references to one of our objects and answers for the interfaces it has.
template <class... TInterfaces>
class TImplements : public TInterfaces... {
public:
    virtual ~TImplements() = default;

    TResult QueryInterface(const TGuid& id, void** object) noexcept override
    {
        *object = nullptr;
        if (!(Offer<TInterfaces>(id, object) || ...))
            return NoInterface;
        AddRef();
        return Ok;
    }

    std::uint32_t AddRef() noexcept override { return ++FReferences; }

    std::uint32_t Release() noexcept override
    {
        const std::uint32_t left = --FReferences;
        if (left == 0)
            delete this;
        return left;
    }

private:
    template <class TInterface>
    bool Offer(const TGuid& id, void** object)
    {
        if (id == TInterface::Id || id == IUnknown::Id || IsBase<TInterface, IProgress>(id) ||
            IsBase<TInterface, ISequentialInStream>(id) || IsBase<TInterface, ISequentialOutStream>(id))
            *object = static_cast<TInterface*>(this);
        return *object != nullptr;
    }

    template <class TInterface, class TBase>
    static bool IsBase(const TGuid& id)
    {
        return std::is_base_of_v<TBase, TInterface> && id == TBase::Id;
    }

    std::atomic<std::uint32_t> FReferences = 1;
};

/// A device as a stream for the library. The stream shares the device; for one that stays the caller's, see Borrowed.
TReference<IInStream> NewInStream(std::shared_ptr<QIODevice> device, TCallbackContext& context);
TReference<IOutStream> NewOutStream(QIODevice& device, TCallbackContext& context);

std::shared_ptr<QIODevice> Borrowed(QIODevice& device);
std::shared_ptr<QIODevice> OpenForReading(const QString& fileName);

} // namespace SevenZip
