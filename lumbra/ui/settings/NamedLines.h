#pragma once

#include "lumbra/core/objects/JSON.h"

/// For the JSON of string lists whose lines are "name=value". `ours` was `baseText` when it was last in step with
/// the file; it becomes `theirs` with the lines that were added, changed or removed since. It stays as it is when
/// `theirs` is no list of strings.
void MergeNamedLines(TJSONValue& ours, const QByteArray& baseText, const TJSONValue& theirs, TJSONAllocator& allocator);
