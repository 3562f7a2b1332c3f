#pragma once

#include "lumbra/ui/controls/UxGuide.h"

#include <QLayout>

/// The gaps around and between the controls of a tab.
inline void ApplySmallestMargins(QLayout& layout)
{
    const int horizontal = GetUxGuide().GetSpacingSmallestSpaceBetweenControlsHorz();
    const int vertical = GetUxGuide().GetSpacingSmallestSpaceBetweenControlsVert();
    layout.setContentsMargins(horizontal, vertical, horizontal, vertical);
    layout.setSpacing(vertical);
}
