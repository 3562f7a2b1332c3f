#pragma once

// The binary interface of the 7-Zip library, as far as we use it. The order of the virtual functions is the
// library's, and a virtual destructor would shift them all. Everything stands in a namespace because the library
// exports plain names of its own.

#include <array>
#include <cstdint>

namespace SevenZip {

using TResult = std::uint32_t;

constexpr TResult Ok = 0;
constexpr TResult No = 1;
constexpr TResult NotSupported = 0x80004001;
constexpr TResult NoInterface = 0x80004002;
constexpr TResult Aborted = 0x80004004;
constexpr TResult OutOfMemory = 0x8007000E;
constexpr TResult BadArgument = 0x80070057;

struct TGuid {
    std::uint32_t Data1;
    std::uint16_t Data2;
    std::uint16_t Data3;
    std::array<std::uint8_t, 8> Data4;

    bool operator==(const TGuid&) const = default;
};

constexpr TGuid InterfaceId(std::uint8_t group, std::uint8_t number)
{
    return {0x23170F69, 0x40C1, 0x278A, {0, 0, 0, group, 0, number, 0, 0}};
}

enum class TKind : std::uint16_t { Empty = 0, Text = 8, Boolean = 11, UInt32 = 19, UInt64 = 21, FileTime = 64 };

struct TVariant {
    TKind Kind = TKind::Empty;
    std::array<std::uint16_t, 3> Reserved = {};
    union {
        std::uint64_t UInt64 = 0;
        std::uint32_t UInt32;
        std::int16_t Boolean;
        wchar_t* Text;
    };
};

enum class TProperty : std::uint32_t {
    Path = 3,
    Name = 4,
    IsFolder = 6,
    Size = 7,
    Attributes = 9,
    CreationTime = 10,
    LastWriteTime = 12,
    IsEncrypted = 15,
    IsAnti = 21,
};

enum class THandlerProperty : std::uint32_t { Name = 0, Extension = 2 };

/// Bits of TProperty::Attributes. With HasUnixMode, the upper half is the file's mode.
constexpr std::uint32_t FolderAttribute = 0x10;
constexpr std::uint32_t FileAttribute = 0x20;
constexpr std::uint32_t HasUnixMode = 0x8000;
constexpr int UnixModeShift = 16;

enum class TExtractMode : std::int32_t { Extract, Test, Skip };

enum class TItemResult : std::int32_t {
    Good,
    UnsupportedMethod,
    DataError,
    ChecksumError,
    Unavailable,
    CutShort,
    DataAfterEnd,
    NotAnArchive,
    HeaderError,
    WrongPassword,
};

struct IUnknown {
    static constexpr TGuid Id = {0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
    virtual TResult QueryInterface(const TGuid& id, void** object) noexcept = 0;
    virtual std::uint32_t AddRef() noexcept = 0;
    virtual std::uint32_t Release() noexcept = 0;
};

struct IProgress : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x00, 0x05);
    virtual TResult SetTotal(std::uint64_t total) noexcept = 0;
    virtual TResult SetCompleted(const std::uint64_t* done) noexcept = 0;
};

struct ISequentialInStream : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x03, 0x01);
    virtual TResult Read(void* data, std::uint32_t size, std::uint32_t* read) noexcept = 0;
};

struct ISequentialOutStream : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x03, 0x02);
    virtual TResult Write(const void* data, std::uint32_t size, std::uint32_t* written) noexcept = 0;
};

struct IInStream : ISequentialInStream {
    static constexpr TGuid Id = InterfaceId(0x03, 0x03);
    virtual TResult Seek(std::int64_t offset, std::uint32_t origin, std::uint64_t* position) noexcept = 0;
};

struct IOutStream : ISequentialOutStream {
    static constexpr TGuid Id = InterfaceId(0x03, 0x04);
    virtual TResult Seek(std::int64_t offset, std::uint32_t origin, std::uint64_t* position) noexcept = 0;
    virtual TResult SetSize(std::uint64_t size) noexcept = 0;
};

struct ICryptoGetTextPassword : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x05, 0x10);
    virtual TResult GetPassword(wchar_t** password) noexcept = 0;
};

struct ICryptoGetTextPassword2 : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x05, 0x11);
    virtual TResult GetPassword(std::int32_t* isDefined, wchar_t** password) noexcept = 0;
};

struct ISetProperties : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x06, 0x03);
    virtual TResult SetProperties(const wchar_t* const* names, const TVariant* values,
                                  std::uint32_t count) noexcept = 0;
};

struct IArchiveOpenCallback : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x06, 0x10);
    virtual TResult SetTotal(const std::uint64_t* files, const std::uint64_t* bytes) noexcept = 0;
    virtual TResult SetCompleted(const std::uint64_t* files, const std::uint64_t* bytes) noexcept = 0;
};

struct IArchiveExtractCallback : IProgress {
    static constexpr TGuid Id = InterfaceId(0x06, 0x20);
    virtual TResult GetStream(std::uint32_t item, ISequentialOutStream** stream, TExtractMode mode) noexcept = 0;
    virtual TResult PrepareOperation(TExtractMode mode) noexcept = 0;
    virtual TResult SetOperationResult(TItemResult result) noexcept = 0;
};

struct IArchiveOpenVolumeCallback : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x06, 0x30);
    virtual TResult GetProperty(TProperty property, TVariant* value) noexcept = 0;
    virtual TResult GetStream(const wchar_t* name, IInStream** stream) noexcept = 0;
};

struct IArchiveOpenSetSubArchiveName : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x06, 0x50);
    virtual TResult SetSubArchiveName(const wchar_t* name) noexcept = 0;
};

/// The library's interface goes on after Extract; we call none of the rest.
struct IInArchive : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x06, 0x60);
    virtual TResult Open(IInStream* stream, const std::uint64_t* searchLimit,
                         IArchiveOpenCallback* callback) noexcept = 0;
    virtual TResult Close() noexcept = 0;
    virtual TResult GetNumberOfItems(std::uint32_t* count) noexcept = 0;
    virtual TResult GetProperty(std::uint32_t item, TProperty property, TVariant* value) noexcept = 0;
    virtual TResult Extract(const std::uint32_t* items, std::uint32_t count, std::int32_t testOnly,
                            IArchiveExtractCallback* callback) noexcept = 0;
};

struct IArchiveUpdateCallback : IProgress {
    static constexpr TGuid Id = InterfaceId(0x06, 0x80);
    virtual TResult GetUpdateItemInfo(std::uint32_t item, std::int32_t* hasNewData, std::int32_t* hasNewProperties,
                                      std::uint32_t* oldIndex) noexcept = 0;
    virtual TResult GetProperty(std::uint32_t item, TProperty property, TVariant* value) noexcept = 0;
    virtual TResult GetStream(std::uint32_t item, ISequentialInStream** stream) noexcept = 0;
    virtual TResult SetOperationResult(std::int32_t result) noexcept = 0;
};

struct IOutArchive : IUnknown {
    static constexpr TGuid Id = InterfaceId(0x06, 0xA0);
    virtual TResult UpdateItems(ISequentialOutStream* stream, std::uint32_t count,
                                IArchiveUpdateCallback* callback) noexcept = 0;
};

} // namespace SevenZip
