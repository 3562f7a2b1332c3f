#pragma once

#include <QString>

/// The built-in code templates. Each is a line "[shortcut | description]" and its body, in which "|" marks the
/// caret. Lines end with CR LF, and an empty one stands between templates.
QString DefaultCodeTemplates();
