#pragma once

#include "platform/ui/Color.h"

#include <QFontMetrics>
#include <QList>
#include <QPixmap>

#include <optional>

enum TSynGutterBorderStyle { gbsNone, gbsMiddle, gbsRight };

/// The strip left of the text, with marks and line numbers.
struct TSynGutter {
    bool Visible = true;
    bool ShowLineNumbers = false;
    /// Room for at least so many digits; with `AutoSize` for more when the text needs them.
    int DigitCount = 4;
    bool AutoSize = true;
    /// In pixels: the width without line numbers, and the room left and right of them.
    int Width = 30;
    int LeftOffset = 16;
    int RightOffset = 2;

    TColor Color = clBtnFace;
    /// Without one, the numbers have the editor's font.
    std::optional<QFont> Font = {};
    TColor FontColor = clWindowText;
    TSynGutterBorderStyle BorderStyle = gbsMiddle;
    TColor BorderColor = clWindow;
    bool Gradient = false;
    TColor GradientStartColor = clWindow;
    TColor GradientEndColor = clBtnFace;
    /// How many bands of one colour it is made of.
    int GradientSteps = 48;
    Qt::CursorShape Cursor = Qt::ArrowCursor;

    int RealWidth(int editorCharWidth, int lineCount) const
    {
        constexpr int border = 2;
        if (!Visible || !ShowLineNumbers)
            return Visible ? std::max(Width, 0) : 0;
        const int digits = std::max(DigitCount, AutoSize ? int(QString::number(lineCount).size()) : 0);
        const int charWidth = Font ? QFontMetrics(*Font).horizontalAdvance(u'0') : editorCharWidth;
        return std::max(LeftOffset + digits * charWidth + RightOffset + border, 0);
    }
};

struct TSynSelectedColor {
    TColor Background = clHighlight;
    /// `clNone` keeps the colours of the tokens.
    TColor Foreground = clHighlightText;
};

struct TSynBookMarkOpt {
    /// For marks, by their image index. Without any, the indexes 0 to 9 are drawn as digits.
    QList<QPixmap> BookmarkImages;
    bool GlyphsVisible = true;
    bool EnableKeys = true;
    bool DrawBookmarksFirst = true;
    int LeftMargin = 2;
    /// From one mark of a line to the next.
    int Xoffset = 12;
};

/// Marks the rows that continue a line. Without a picture a small arrow is drawn.
struct TSynGlyph {
    bool Visible = true;
    QPixmap Glyph;
};
