#pragma once

#include "platform/ui/Color.h"

#include <memory>

class TSynCustomHighlighter;

/// The colours of every editor, apart from those of its tokens. Main thread only.
class IEditorTheme {
public:
    virtual ~IEditorTheme() = default;

    virtual TColor GetColor() const = 0;
    virtual TColor GetFontColor() const = 0;
    virtual TColor GetGutterColor() const = 0;
    virtual TColor GetGutterFontColor() const = 0;
    virtual TColor GetGutterBorderColor() const = 0;
    virtual TColor GetRightEdgeColor() const = 0;
    virtual bool GetGutterGradient() const = 0;
    virtual TColor GetGutterGradientEndColor() const = 0;
    virtual TColor GetGutterGradientStartColor() const = 0;
};

Q_DECLARE_INTERFACE(IEditorTheme, "{9FC1A6E4-FBC4-4E89-809E-24E85BFFC3C9}")

/// The system's colours as they are.
class TEditorTheme : public IEditorTheme {
public:
    TColor GetColor() const override { return clWindow; }
    TColor GetFontColor() const override { return clWindowText; }
    TColor GetGutterColor() const override { return clBtnFace; }
    TColor GetGutterFontColor() const override { return clWindowText; }
    TColor GetGutterBorderColor() const override { return clSilver; }
    TColor GetRightEdgeColor() const override { return clSilver; }
    bool GetGutterGradient() const override { return true; }
    TColor GetGutterGradientEndColor() const override { return clBtnFace; }
    TColor GetGutterGradientStartColor() const override { return clWindow; }
};

/// The colours of the present look and feel, with the backgrounds moved half-way to black or white,
/// so that the saved colours of tokens can be read on any of them.
class TEditorThemeDX : public TEditorTheme {
public:
    TColor GetColor() const override;
    TColor GetGutterColor() const override;
    TColor GetGutterFontColor() const override;
    TColor GetGutterBorderColor() const override { return clBtnShadow; }
    TColor GetRightEdgeColor() const override { return clBtnShadow; }
    bool GetGutterGradient() const override { return false; }
};

const IEditorTheme& GetEditorTheme();

/// Gives the highlighter the saved colours that suit the theme's background.
void ApplyEditorTheme(TSynCustomHighlighter& highlighter);
