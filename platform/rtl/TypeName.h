#pragma once

#include <QString>

#include <typeinfo>

/// The name of a C++ type for a message, without its namespaces.
QString PlainTypeName(const std::type_info& type);
