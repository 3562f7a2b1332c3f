#include "lumbra/shell/tools/extensions/DetailDriver.h"

#include "lumbra/shell/tools/extensions/ExtensionInfo.h"
#include "lumbra/sqlite/driver/RawConnection.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include <cstring>
#include <span>

#include <dlfcn.h>
#include <link.h>

// Leaves out the macros through which an extension reaches SQLite.
#define SQLITE_CORE
#include <sqlite3ext.h>

namespace {

using TRoutines = sqlite3_api_routines;
using TEntryPoint = int (*)(sqlite3*, char**, const TRoutines*);

/// A routine has no room for an argument of ours. Extensions go on calling the recording ones, on any thread.
std::atomic<const TRoutines*> LibraryRoutines;
thread_local TSQLiteExtensionInfo* Recording = nullptr;

QString NameOf(const char* name)
{
    return QString::fromUtf8(name);
}

QString NameOf(const void* name)
{
    return QString::fromUtf16(static_cast<const char16_t*>(name));
}

/// Takes the place of one routine: passes the call on, and notes it while an entry point is being recorded.
template <auto Routine, class Name, class... Rest>
struct TRecorder {
    static inline const char* InstallFunction;

    static int Function(sqlite3* db, Name name, int argCount, int textRep, Rest... rest)
    {
        Note(&TSQLiteExtensionInfo::Functions, name, textRep, [&](TSQLiteFunction& item) { item.Args = argCount; });
        return (LibraryRoutines.load()->*Routine)(db, name, argCount, textRep, rest...);
    }

    static int Collation(sqlite3* db, Name name, int textRep, Rest... rest)
    {
        Note(&TSQLiteExtensionInfo::Collations, name, textRep, [](TSQLiteCollation&) {});
        return (LibraryRoutines.load()->*Routine)(db, name, textRep, rest...);
    }

    template <class Item, class Fill>
    static void Note(TZentObjectList<Item> TSQLiteExtensionInfo::*list, Name name, int textRep, Fill fill) noexcept
    {
        if (!Recording)
            return;
        Guard([&] {
            Item& item = *(Recording->*list).Add(std::make_unique<Item>());
            item.Name = NameOf(name);
            item.InstallFunction = InstallFunction;
            item.TextRep = textRep;
            fill(item);
        });
    }
};

template <auto Routine, class Name, class... Rest>
void RecordFunctions(int (*&entry)(sqlite3*, Name, int, int, Rest...), const char* installFunction)
{
    TRecorder<Routine, Name, Rest...>::InstallFunction = installFunction;
    entry = TRecorder<Routine, Name, Rest...>::Function;
}

template <auto Routine, class Name, class... Rest>
void RecordCollations(int (*&entry)(sqlite3*, Name, int, Rest...), const char* installFunction)
{
    TRecorder<Routine, Name, Rest...>::InstallFunction = installFunction;
    entry = TRecorder<Routine, Name, Rest...>::Collation;
}

void InstallRecorders(TRoutines& table)
{
    RecordCollations<&TRoutines::create_collation>(table.create_collation, "sqlite3_create_collation");
    RecordCollations<&TRoutines::create_collation_v2>(table.create_collation_v2, "sqlite3_create_collation_v2");
    RecordCollations<&TRoutines::create_collation16>(table.create_collation16, "sqlite3_create_collation16");
    RecordFunctions<&TRoutines::create_function>(table.create_function, "sqlite3_create_function");
    RecordFunctions<&TRoutines::create_function16>(table.create_function16, "sqlite3_create_function16");
    const int version = table.libversion_number();
    if (version >= 3'007'004)
        RecordFunctions<&TRoutines::create_function_v2>(table.create_function_v2, "sqlite3_create_function_v2");
    if (version >= 3'025'000)
        RecordFunctions<&TRoutines::create_window_function>(table.create_window_function,
                                                            "sqlite3_create_window_function");
}

/// How many bytes from that address on belong to the same segment of a loaded library.
size_t BytesInSegment(const void* address)
{
    struct TSearch {
        ElfW(Addr) Address;
        size_t Bytes = 0;
    } search{reinterpret_cast<ElfW(Addr)>(address)};
    const auto visit = [](dl_phdr_info* library, size_t, void* data) {
        auto& wanted = *static_cast<TSearch*>(data);
        for (const ElfW(Phdr) & segment : std::span(library->dlpi_phdr, library->dlpi_phnum)) {
            const ElfW(Addr) start = library->dlpi_addr + segment.p_vaddr;
            if (segment.p_type == PT_LOAD && wanted.Address >= start && wanted.Address < start + segment.p_memsz)
                wanted.Bytes = start + segment.p_memsz - wanted.Address;
        }
        return int(wanted.Bytes > 0);
    };
    dl_iterate_phdr(visit, &search);
    return search.Bytes;
}

/// As SQLite does, it also tries the name with the usual ending.
void* OpenExtension(const QString& fileName)
{
    void* module = dlopen(QFile::encodeName(fileName).constData(), RTLD_NOW);
    return module ? module : dlopen(QFile::encodeName(fileName + ".so").constData(), RTLD_NOW);
}

TEntryPoint FindEntryPoint(void* module, const TSQLiteExtension& extension)
{
    const QString& given = extension.GetEntryPoint();
    for (const QString& name : given.isEmpty() ? UsualEntryPoints(extension.GetFileName()) : QStringList{given}) {
        if (void* address = dlsym(module, name.toUtf8().constData()))
            return reinterpret_cast<TEntryPoint>(address);
    }
    return nullptr;
}

} // namespace

QStringList UsualEntryPoints(const QString& fileName)
{
    QString name = QFileInfo(fileName).baseName();
    if (name.startsWith(u"lib"))
        name.remove(0, 3);
    name = LowerCase(name).remove(QRegularExpression("[^a-z]"));
    return {"sqlite3_extension_init", "sqlite3_icu_init", "sqlite3_modspatialite_init",
            Format("sqlite3_%s_init", name)};
}

void TSQLite3DriverHackExtensionDetail::CaptureApiRoutines()
{
    TSQLite3DriverHackExtensions::CaptureApiRoutines();
    // The table does not say how long it is. That of an older library is shorter than ours, and that of a newer one
    // has entries which a newer extension calls: so the copy takes all that can be the table, and never more.
    constexpr size_t MostEntries = 2 * sizeof(TRoutines) / sizeof(void*);
    FRecordingRoutines.assign(MostEntries, nullptr);
    std::memcpy(FRecordingRoutines.data(), sqlite3_api_routines,
                std::min(MostEntries * sizeof(void*), BytesInSegment(sqlite3_api_routines)));
    LibraryRoutines = sqlite3_api_routines;
    InstallRecorders(*reinterpret_cast<TRoutines*>(FRecordingRoutines.data()));
}

void TSQLite3DriverHackExtensionDetail::UpdateExtensionInfo(TSQLiteExtensionInfo& info)
{
    info.Functions.Clear();
    info.Collations.Clear();
    if (!GetDriverLoaded() || info.GetFileName().isEmpty())
        return;
    const auto lock = Lock();
    std::unique_ptr<void, int (*)(void*)> module(OpenExtension(info.GetFileName()), dlclose);
    const TEntryPoint entryPoint = module ? FindEntryPoint(module.get(), info) : nullptr;
    if (!entryPoint)
        return;

    const TRawConnection scratch(*this, {":memory:", SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE});
    const QScopedValueRollback recording(Recording, &info);
    char* message = nullptr;
    const int result = entryPoint(scratch.Handle(), &message, reinterpret_cast<TRoutines*>(FRecordingRoutines.data()));
    if (result == SQLITE_OK_LOAD_PERMANENTLY)
        std::ignore = module.release();
    else
        sqlite3drv_check_error_msg(scratch.Handle(), result, message);
}
