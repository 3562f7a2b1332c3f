#include "platform/rtl/TypeName.h"

#include <cxxabi.h>
#include <memory>

QString PlainTypeName(const std::type_info& type)
{
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                      std::free);
    return QString::fromUtf8(name ? name.get() : type.name()).section("::", -1);
}
