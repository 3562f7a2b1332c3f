#include "lumbra/ui/editor/SynMemo.h"

#include "lumbra/ui/editor/Themes.h"
#include "platform/rtl/Guard.h"

#include <QEvent>

TSynMemoDX::TSynMemoDX(QWidget* parent) : TSynMemo(parent)
{
    ApplyTheme();
}

void TSynMemoDX::ApplyTheme()
{
    const IEditorTheme& theme = GetEditorTheme();
    TSynGutter gutter = GetGutter();
    gutter.Color = theme.GetGutterColor();
    gutter.FontColor = theme.GetGutterFontColor();
    gutter.BorderColor = theme.GetGutterBorderColor();
    gutter.Gradient = theme.GetGutterGradient();
    gutter.GradientStartColor = theme.GetGutterGradientStartColor();
    gutter.GradientEndColor = theme.GetGutterGradientEndColor();
    Update([&] {
        SetColor(theme.GetColor());
        SetFontColor(theme.GetFontColor());
        SetRightEdgeColor(theme.GetRightEdgeColor());
        SetGutter(gutter);
        if (TSynCustomHighlighter* highlighter = GetHighlighter())
            ApplyEditorTheme(*highlighter);
    });
}

void TSynMemoDX::changeEvent(QEvent* event)
{
    TSynMemo::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        Guard([this] { ApplyTheme(); });
}

TZentSynMemo::TZentSynMemo(QWidget* parent) : TSynMemoDX(parent)
{
    ParentChanged();
}

void TZentSynMemo::changeEvent(QEvent* event)
{
    TSynMemoDX::changeEvent(event);
    if (event->type() == QEvent::ParentChange)
        Guard([this] { ParentChanged(); });
}

void TZentSynMemo::ParentChanged()
{
    if (!parentWidget())
        return;
    SetWantTabs(true);
    SetOptions(SqlEditorOptions);
}
