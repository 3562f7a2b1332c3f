#pragma once

#include <QString>

/// The addresses of the calling thread's frames, innermost first, without the first few.
/// Quick, because no name is looked up.
QString CaptureCallStack(int skippedFrames);

/// One line for each address of a captured stack, ending in the name of its function, or else of its file.
QString DescribeCallStack(const QString& addresses);

/// The last words of the first two lines, joined by "|". Fewer than three lines stay as they are.
QString CompactStack(const QString& stack);
