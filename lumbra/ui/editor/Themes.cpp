#include "lumbra/ui/editor/Themes.h"

#include "lumbra/ui/settings/HighlighterList.h"

namespace {

constexpr int Half = 128;
constexpr int ThreeQuarters = 192;

TColor Paper()
{
    return IsDarkColor(clWindow) ? clBlack : clWhite;
}

TColor Ink()
{
    return IsDarkColor(clWindow) ? clWhite : clBlack;
}

} // namespace

TColor TEditorThemeDX::GetColor() const
{
    return BlendColors(clWindow, Paper(), Half);
}

TColor TEditorThemeDX::GetGutterColor() const
{
    return BlendColors(clBtnFace, Paper(), Half);
}

TColor TEditorThemeDX::GetGutterFontColor() const
{
    return BlendColors(Ink(), Paper(), ThreeQuarters);
}

const IEditorTheme& GetEditorTheme()
{
    static const TEditorThemeDX theme;
    return theme;
}

void ApplyEditorTheme(TSynCustomHighlighter& highlighter)
{
    ApplyThemeColor(highlighter, GetEditorTheme().GetColor());
}
