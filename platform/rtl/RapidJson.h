#pragma once

// To be included before any header of RapidJSON.
// The empty stack of RapidJSON 1.1 computes with a null pointer. That is harmless, but UBSan stops at it.
#include <rapidjson/allocators.h>
#ifdef __clang__
#pragma clang attribute push(__attribute__((no_sanitize("pointer-overflow"))), apply_to = function)
#include <rapidjson/internal/stack.h>
#pragma clang attribute pop
#endif
