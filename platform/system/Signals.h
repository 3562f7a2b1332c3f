#pragma once

#include <initializer_list>

/// Calls that one of these signals interrupts go on afterwards. Raises ESystemError.
void HandleSignals(std::initializer_list<int> numbers, void (*handler)(int));
