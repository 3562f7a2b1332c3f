#pragma once

#include "platform/rtl/Method.h"
#include "platform/ui/Color.h"

#include <QFont>

namespace Fonts {
Q_NAMESPACE

enum TFontStyle { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
Q_DECLARE_FLAGS(TFontStyles, TFontStyle)
Q_FLAG_NS(TFontStyles)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFontStyles)

enum TFontPitch { fpDefault, fpVariable, fpFixed };
Q_ENUM_NS(TFontPitch)

enum TFontQuality { fqDefault, fqDraft, fqProof, fqNonAntialiased, fqAntialiased, fqClearType, fqClearTypeNatural };
Q_ENUM_NS(TFontQuality)

} // namespace Fonts

using Fonts::TFontPitch, Fonts::TFontQuality, Fonts::TFontStyle, Fonts::TFontStyles;
using enum Fonts::TFontPitch;
using enum Fonts::TFontQuality;
using enum Fonts::TFontStyle;

/// A font as settings store it and bindings pass it on; it starts as the application's font.
/// Charset and Orientation mean nothing to Qt and are only kept. Main thread only.
class TFont : public TObject {
    Q_OBJECT
    Q_PROPERTY(int Charset READ GetCharset WRITE SetCharset)
    Q_PROPERTY(TColor Color READ GetColor WRITE SetColor)
    Q_PROPERTY(int Height READ GetHeight WRITE SetHeight)
    Q_PROPERTY(QString Name READ GetName WRITE SetName)
    Q_PROPERTY(int Orientation READ GetOrientation WRITE SetOrientation)
    Q_PROPERTY(Fonts::TFontPitch Pitch READ GetPitch WRITE SetPitch)
    Q_PROPERTY(int Size READ GetSize WRITE SetSize)
    Q_PROPERTY(Fonts::TFontStyles Style READ GetStyle WRITE SetStyle)
    Q_PROPERTY(Fonts::TFontQuality Quality READ GetQuality WRITE SetQuality)
public:
    Q_INVOKABLE TFont();

    /// Fires once for each setter or Assign that changed something.
    TNotifyEvent OnChange;

    void Assign(const TFont& source) { Change(FState, source.FState); }
    /// Takes name, size and style; the colour stays.
    void Assign(const QFont& source);
    QFont ToQFont() const;

    int GetCharset() const { return FState.Charset; }
    void SetCharset(int value) { Change(FState.Charset, value); }
    TColor GetColor() const { return FState.Color; }
    void SetColor(TColor value) { Change(FState.Color, value); }
    /// Minus the size in logical pixels.
    int GetHeight() const { return FState.Height; }
    void SetHeight(int value) { Change(FState.Height, value); }
    QString GetName() const { return FState.Name; }
    void SetName(const QString& value) { Change(FState.Name, value); }
    int GetOrientation() const { return FState.Orientation; }
    void SetOrientation(int value) { Change(FState.Orientation, value); }
    TFontPitch GetPitch() const { return FState.Pitch; }
    void SetPitch(TFontPitch value) { Change(FState.Pitch, value); }
    /// Height in points.
    int GetSize() const;
    void SetSize(int value);
    TFontStyles GetStyle() const { return FState.Style; }
    void SetStyle(TFontStyles value) { Change(FState.Style, value); }
    TFontQuality GetQuality() const { return FState.Quality; }
    void SetQuality(TFontQuality value) { Change(FState.Quality, value); }

private:
    struct TState {
        int Charset = 1;
        TColor Color = clWindowText;
        int Height = 0;
        QString Name;
        int Orientation = 0;
        TFontPitch Pitch = fpDefault;
        TFontStyles Style;
        TFontQuality Quality = fqDefault;

        bool operator==(const TState&) const = default;
    };

    template <class Value>
    void Change(Value& field, const Value& value)
    {
        if (field == value)
            return;
        field = value;
        OnChange(this);
    }

    TState FState;
};
