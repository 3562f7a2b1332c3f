#include "lumbra/shell/log/CallStack.h"

#include <QFileInfo>
#include <QHash>
#include <QStringList>

#include <memory>

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

namespace {

constexpr int MostFrames = 24;
constexpr int Hexadecimal = 16;

QString LookUpName(quintptr address)
{
    Dl_info info{};
    if (!dladdr(reinterpret_cast<void*>(address), &info))
        return "?";
    if (!info.dli_sname)
        return QFileInfo(QFile::decodeName(info.dli_fname)).fileName() + "+0x" +
               QString::number(address - reinterpret_cast<quintptr>(info.dli_fbase), Hexadecimal);
    const std::unique_ptr<char, decltype(&std::free)> demangled(
        abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, nullptr), std::free);
    return QString::fromUtf8(demangled ? demangled.get() : info.dli_sname).section(u'(', 0, 0).remove(u' ');
}

/// Each look-up walks all symbols of the program, and the same few addresses recur in every row.
QString NameAt(quintptr address)
{
    thread_local QHash<quintptr, QString> names;
    QString& name = names[address];
    if (name.isEmpty())
        name = LookUpName(address);
    return name;
}

} // namespace

QString CaptureCallStack(int skippedFrames)
{
    void* frames[MostFrames];
    const int count = backtrace(frames, MostFrames);
    QString addresses;
    for (int index = skippedFrames; index < count; ++index)
        addresses += QString::number(reinterpret_cast<quintptr>(frames[index]), Hexadecimal) + u' ';
    return addresses;
}

QString DescribeCallStack(const QString& addresses)
{
    QStringList lines;
    for (const QString& address : addresses.split(u' ', Qt::SkipEmptyParts))
        lines.append(address + u' ' + NameAt(address.toULongLong(nullptr, Hexadecimal)));
    return lines.join(u'\n');
}

QString CompactStack(const QString& stack)
{
    const QStringList lines = stack.split(u'\n');
    return lines.size() < 3 ? stack : lines[0].section(u' ', -1) + u'|' + lines[1].section(u' ', -1);
}
