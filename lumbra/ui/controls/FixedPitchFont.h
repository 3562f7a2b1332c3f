#pragma once

#include <QFont>

/// `font` if all its letters are equally wide, else the system's fixed font in its size and style.
QFont FixedPitchFont(const QFont& font);
