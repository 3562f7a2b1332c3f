#include "platform/archive/SevenZipLibrary.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"

#include <cstring>
#include <dlfcn.h>
#include <utility>

namespace SevenZip {

namespace {

// A text's block begins with its length in bytes; the pointer that is passed around points behind that.
constexpr size_t TextPrefixBytes = sizeof(std::uint32_t);

template <class TFunction>
TFunction* Export(void* library, const char* name)
{
    return reinterpret_cast<TFunction*>(dlsym(library, name));
}

/// Builds of p7zip up to 16.02 have destructors in every interface, so that each call would land in the wrong slot.
bool HasOurInterfaces(void* library)
{
    constexpr std::uint32_t InterfaceKind = 0;
    const auto getModuleProperty = Export<TResult(std::uint32_t, TVariant*)>(library, "GetModuleProp");
    TVariant kind;
    return getModuleProperty && getModuleProperty(InterfaceKind, &kind) == Ok && kind.Kind == TKind::UInt32 &&
           kind.UInt32 == 0;
}

/// What reading and writing streams have in common.
template <class TInterface>
class T7zStream : public TImplements<TInterface> {
public:
    T7zStream(std::shared_ptr<QIODevice> device, TCallbackContext& context)
        : FDevice(std::move(device)), FContext(context)
    {}

    TResult Seek(std::int64_t offset, std::uint32_t origin, std::uint64_t* position) noexcept override
    {
        return FContext.Shielded([&] {
            const qint64 base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? FDevice->pos() : FDevice->size();
            Require(FDevice->seek(base + offset));
            if (position)
                *position = FDevice->pos();
        });
    }

protected:
    void Require(bool succeeded) const
    {
        if (succeeded)
            return;
        const auto* file = qobject_cast<QFileDevice*>(FDevice.get());
        throw EStreamError(Format("Cannot access \"%s\". %s", file ? file->fileName() : "", FDevice->errorString()));
    }

    std::shared_ptr<QIODevice> FDevice;
    TCallbackContext& FContext;
};

class T7zInStream final : public T7zStream<IInStream> {
public:
    using T7zStream::T7zStream;

    TResult Read(void* data, std::uint32_t size, std::uint32_t* read) noexcept override
    {
        const qint64 count = FDevice->read(static_cast<char*>(data), size);
        if (read)
            *read = static_cast<std::uint32_t>(std::max<qint64>(count, 0));
        return FContext.Shielded([&] { Require(count >= 0); });
    }
};

class T7zOutStream final : public T7zStream<IOutStream> {
public:
    using T7zStream::T7zStream;

    TResult Write(const void* data, std::uint32_t size, std::uint32_t* written) noexcept override
    {
        const TResult result = FContext.Shielded([&] {
            WriteBuffer(*FDevice, {static_cast<const char*>(data), size});
        });
        if (written)
            *written = result == Ok ? size : 0;
        return result;
    }

    TResult SetSize(std::uint64_t size) noexcept override
    {
        auto* file = qobject_cast<QFileDevice*>(FDevice.get());
        return file ? FContext.Shielded([&] { Require(file->resize(static_cast<qint64>(size))); }) : NotSupported;
    }
};

} // namespace

void Check(TResult result)
{
    switch (result) {
    case Ok: return;
    case OutOfMemory: throw EArchiveError("7-Zip ran out of memory");
    case NotSupported: throw EArchiveError("7-Zip does not support this operation");
    case BadArgument: throw EArchiveError("7-Zip refused an argument or a setting");
    default: throw EArchiveError(Format("7-Zip failed with the code %.8x", result));
    }
}

std::wstring WideText(const QString& text)
{
    return {text.utf16(), text.utf16() + text.size()};
}

wchar_t* NewText(const QString& text)
{
    const std::wstring wide = WideText(text);
    const auto length = static_cast<std::uint32_t>(wide.size() * sizeof(wchar_t));
    auto* block = static_cast<char*>(std::malloc(TextPrefixBytes + length + sizeof(wchar_t)));
    if (!block)
        throw std::bad_alloc();
    std::memcpy(block, &length, TextPrefixBytes);
    std::memcpy(block + TextPrefixBytes, wide.c_str(), length + sizeof(wchar_t));
    return reinterpret_cast<wchar_t*>(block + TextPrefixBytes);
}

QString TakeText(const TVariant& value)
{
    if (value.Kind != TKind::Text || !value.Text)
        return {};
    QString text;
    for (const wchar_t character : std::wstring_view(value.Text))
        text += QChar::fromUcs4(static_cast<char32_t>(character));
    std::free(reinterpret_cast<char*>(value.Text) - TextPrefixBytes);
    return text;
}

TVariant TextValue(const QString& text)
{
    TVariant result;
    result.Text = NewText(text);
    result.Kind = TKind::Text;
    return result;
}

TVariant BooleanValue(bool value)
{
    TVariant result;
    result.Kind = TKind::Boolean;
    result.Boolean = value ? -1 : 0;
    return result;
}

TVariant NumberValue(TKind kind, std::uint64_t value)
{
    TVariant result;
    result.Kind = kind;
    if (kind == TKind::UInt32)
        result.UInt32 = static_cast<std::uint32_t>(value);
    else
        result.UInt64 = value;
    return result;
}

T7zPlugin::T7zPlugin(const QString& fileName)
    : FHandle(dlopen(QFile::encodeName(fileName).constData(), RTLD_NOW | RTLD_LOCAL), dlclose)
{
    if (!FHandle)
        throw EArchiveError(Format("Error loading library %s", fileName));
    FCreateObject = Export<std::remove_pointer_t<decltype(FCreateObject)>>(FHandle.get(), "CreateObject");
    if (!FCreateObject)
        throw EArchiveError(Format("%s is not a 7z library", fileName));
    FGetHandlerProperty =
        Export<std::remove_pointer_t<decltype(FGetHandlerProperty)>>(FHandle.get(), "GetHandlerProperty");
    if (!FGetHandlerProperty)
        throw EArchiveError(Format("%s is not a Format library", fileName));
    if (!HasOurInterfaces(FHandle.get()))
        throw EArchiveError(Format("%s is too old a 7z library", fileName));
}

QString T7zPlugin::HandlerText(THandlerProperty property) const
{
    TVariant value;
    Check(FGetHandlerProperty(property, &value));
    return TakeText(value);
}

void TCallbackContext::RaiseFailure()
{
    const std::lock_guard lock(FMutex);
    if (FFailure)
        std::rethrow_exception(std::exchange(FFailure, nullptr));
}

TResult TCallbackContext::ReportProgress(const T7zProgressHandler& handler, const std::uint64_t* done) noexcept
{
    if (!handler || !done)
        return Ok;
    const std::lock_guard lock(FProgressMutex);
    return Shielded([&] { handler(static_cast<qint64>(*done), static_cast<qint64>(Total)); });
}

TReference<IInStream> NewInStream(std::shared_ptr<QIODevice> device, TCallbackContext& context)
{
    return TReference<IInStream>(new T7zInStream(std::move(device), context));
}

TReference<IOutStream> NewOutStream(QIODevice& device, TCallbackContext& context)
{
    return TReference<IOutStream>(new T7zOutStream(Borrowed(device), context));
}

std::shared_ptr<QIODevice> Borrowed(QIODevice& device)
{
    return {&device, [](QIODevice*) {}};
}

std::shared_ptr<QIODevice> OpenForReading(const QString& fileName)
{
    auto file = std::make_shared<TSharedFile>(fileName);
    OpenFile(*file, QIODevice::ReadOnly | QIODevice::Unbuffered);
    return file;
}

} // namespace SevenZip

QString Default7zLibrary()
{
    const QString sinceDebian13 = "/usr/lib/7zip/7z.so";
    return QFile::exists(sinceDebian13) ? sinceDebian13 : "/usr/lib/p7zip/7z.so";
}

T7zArchive::T7zArchive(const QString& library) : FPlugin(std::make_unique<SevenZip::T7zPlugin>(library)) {}

T7zArchive::~T7zArchive() = default;

QString T7zArchive::Name() const
{
    return FPlugin->HandlerText(SevenZip::THandlerProperty::Name);
}

QString T7zArchive::Extension() const
{
    return FPlugin->HandlerText(SevenZip::THandlerProperty::Extension);
}
