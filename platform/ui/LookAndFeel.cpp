#include "platform/ui/LookAndFeel.h"

#include "platform/ui/Color.h"

#include <QApplication>
#include <QPainter>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QStyleOption>
#include <QTextEdit>
#include <qdrawutil.h>

#include <algorithm>

namespace {

constexpr auto Fusion = "Fusion";
constexpr auto Classic = "Windows";

struct TSkin {
    QRgb Window, Button, Base, AlternateBase, Text, DisabledText, Lines, Highlight, Link;
};

constexpr TSkin LightSkin{.Window = 0xf0f1f2,
                          .Button = 0xf4f5f6,
                          .Base = 0xffffff,
                          .AlternateBase = 0xf6f7f8,
                          .Text = 0x1e2124,
                          .DisabledText = 0x9b9fa3,
                          .Lines = 0xc2c5c9,
                          .Highlight = 0x2874c2,
                          .Link = 0x1b62b0};

constexpr TSkin DarkSkin{.Window = 0x2f3338,
                         .Button = 0x383d43,
                         .Base = 0x1e2124,
                         .AlternateBase = 0x262a2e,
                         .Text = 0xeceef0,
                         .DisabledText = 0x787e85,
                         .Lines = 0x5a6068,
                         .Highlight = 0x2f7bc8,
                         .Link = 0x6cb4f5};

struct TLook {
    const char* Name;
    const char* Style; ///< null: the desktop's
    const TSkin* Skin; ///< null: the desktop's colours
};

constexpr TLook Native{"Native", nullptr, nullptr};
constexpr TLook Looks[] = {{"Flat", Fusion, nullptr},
                           {"Standard", Classic, nullptr},
                           {"Ultra Flat", Fusion, nullptr},
                           {"Office", Fusion, nullptr},
                           Native,
                           {"Light", Fusion, &LightSkin},
                           {"Dark", Fusion, &DarkSkin}};

const TLook& LookNamed(const QString& name)
{
    const auto found = std::ranges::find_if(
        Looks, [&](const TLook& look) { return name.compare(look.Name, Qt::CaseInsensitive) == 0; });
    return found != std::end(Looks) ? *found : Native;
}

QPalette PaletteOf(const TSkin& skin)
{
    const QColor button(skin.Button);
    QPalette palette;
    palette.setColorGroup(QPalette::All, QColor(skin.Text), button, button.lighter(), button.darker(),
                          QColor(skin.Lines), QColor(skin.Text), Qt::white, QColor(skin.Base), QColor(skin.Window));
    const std::pair<QPalette::ColorRole, QRgb> others[] = {{QPalette::AlternateBase, skin.AlternateBase},
                                                           {QPalette::ToolTipBase, skin.Base},
                                                           {QPalette::ToolTipText, skin.Text},
                                                           {QPalette::PlaceholderText, skin.DisabledText},
                                                           {QPalette::Highlight, skin.Highlight},
                                                           {QPalette::HighlightedText, 0xffffff},
                                                           {QPalette::Link, skin.Link},
                                                           {QPalette::LinkVisited, skin.Link}};
    for (const auto& [role, color] : others)
        palette.setColor(role, color);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, skin.DisabledText);
    palette.setColor(QPalette::Disabled, QPalette::Base, skin.Window);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, skin.Lines);
    return palette;
}

bool IsDark(const QPalette& palette)
{
    return IsDarkColor(FromQColor(palette.color(QPalette::Window)));
}

/// The skin that stands in for the desktop's colours when they don't follow its own switch.
const TSkin* SkinFor(TColorScheme scheme, const QPalette& desktopColors)
{
    if (scheme == TColorScheme::Dark && !IsDark(desktopColors))
        return &DarkSkin;
    if (scheme == TColorScheme::Light && IsDark(desktopColors))
        return &LightSkin;
    return nullptr;
}

/// Qt's own styles give a highlighted menu entry the picture that is meant for the window's background, and a
/// disabled one a light shadow, which blurs its text.
class TClearMenuStyle : public QProxyStyle {
public:
    explicit TClearMenuStyle(const QString& base) : QProxyStyle(base) {}

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override
    {
        return hint == SH_EtchDisabledText ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        const auto* entry = element == CE_MenuItem ? qstyleoption_cast<const QStyleOptionMenuItem*>(option) : nullptr;
        if (!entry || entry->icon.isNull() || !entry->state.testFlags(State_Selected | State_Enabled))
            return QProxyStyle::drawControl(element, option, painter, widget);
        const int side = pixelMetric(PM_SmallIconSize, option, widget);
        QStyleOptionMenuItem highlighted = *entry;
        highlighted.icon = entry->icon.pixmap({side, side}, painter->device()->devicePixelRatioF(), QIcon::Selected);
        QProxyStyle::drawControl(element, &highlighted, painter, widget);
    }
};

/// Fusion draws edges darker than the window, so that on dark colours boxes, fields and menus have none to see.
class TEdgedFusion : public TClearMenuStyle {
public:
    TEdgedFusion() : TClearMenuStyle(Fusion) {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override
    {
        if (element == PE_FrameTabWidget)
            return DrawPageFrame(*option, *painter, widget);
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (element == PE_IndicatorCheckBox || element == PE_FrameLineEdit || (element == PE_Frame && IsMemo(widget)))
            DrawEdge(*option, *painter, CornerRadius);
        else if (element == PE_IndicatorRadioButton)
            DrawEdge(*option, *painter, option->rect.height() / 2.0);
        else if (element == PE_PanelMenu)
            DrawEdge(*option, *painter, 0);
    }

    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override
    {
        const auto* entry = element == CE_MenuItem ? qstyleoption_cast<const QStyleOptionMenuItem*>(option) : nullptr;
        if (entry && entry->menuItemType == QStyleOptionMenuItem::Separator && IsDark(entry->palette))
            DrawSeparator(*entry, *painter);
        else
            TClearMenuStyle::drawControl(element, option, painter, widget);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override
    {
        QProxyStyle::drawComplexControl(control, option, painter, widget);
        if (control == CC_SpinBox || control == CC_ComboBox)
            DrawEdge(*option, *painter, CornerRadius);
    }

private:
    static constexpr qreal CornerRadius = 2;

    /// Without Fusion's translucent lines: Qt blends long ones on other threads, which takes longer than all the
    /// painting of a page. Given an option of the base class, Fusion only fills the page.
    void DrawPageFrame(const QStyleOption& option, QPainter& painter, const QWidget* widget) const
    {
        constexpr int FusionOutline = 140;
        const QStyleOption plain = option;
        QProxyStyle::drawPrimitive(PE_FrameTabWidget, &plain, &painter, widget);
        qDrawPlainRect(&painter, option.rect, option.palette.window().color().darker(FusionOutline));
    }

    static bool IsMemo(const QWidget* widget)
    {
        return qobject_cast<const QPlainTextEdit*>(widget) || qobject_cast<const QTextEdit*>(widget);
    }

    static void DrawSeparator(const QStyleOption& option, QPainter& painter)
    {
        constexpr int Inset = 5;
        QColor line = option.palette.color(QPalette::Active, QPalette::WindowText);
        line.setAlphaF(0.2F);
        painter.fillRect(option.rect.left() + Inset, option.rect.center().y(), option.rect.width() - 2 * Inset, 1,
                         line);
    }

    static void DrawEdge(const QStyleOption& option, QPainter& painter, qreal radius)
    {
        if (!IsDark(option.palette))
            return;
        const bool focused = option.state.testFlag(State_HasFocus);
        QColor edge = option.palette.color(focused ? QPalette::Highlight : QPalette::WindowText);
        edge.setAlphaF(focused ? 1.0F : 0.4F);
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(edge);
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
        painter.restore();
    }
};

} // namespace

TLookAndFeel::TLookAndFeel(const QDBusConnection& desktop)
    : FName(Native.Name), FNativeStyle(QApplication::style()->name()), FDesktop(desktop)
{
    qApp->installEventFilter(this);
    connect(&FDesktop, &TDesktopColorScheme::Changed, this, &TLookAndFeel::Apply);
    Apply();
}

QStringList TLookAndFeel::Names()
{
    QStringList names;
    for (const TLook& look : Looks)
        names.append(look.Name);
    return names;
}

void TLookAndFeel::SetName(const QString& name)
{
    if (name.isEmpty() || name == FName)
        return;
    FName = name;
    Apply();
}

bool TLookAndFeel::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::ApplicationPaletteChange && watched == qApp)
        Q_EMIT ColorsChanged();
    return false;
}

void TLookAndFeel::Apply()
{
    const TLook& look = LookNamed(FName);
    UseStyle(look.Style ? look.Style : FNativeStyle);

    // A palette without any colour of its own gives the desktop's colours back.
    QApplication::setPalette(QPalette());
    if (const TSkin* skin = look.Skin ? look.Skin : SkinFor(FDesktop.GetScheme(), QApplication::palette())) {
        // A desktop's own style may paint with its theme's pictures, whatever the palette says.
        UseStyle(look.Style ? look.Style : Fusion);
        QApplication::setPalette(PaletteOf(*skin));
    }
}

void TLookAndFeel::UseStyle(const QString& style)
{
    if (style.compare(FAppliedStyle, Qt::CaseInsensitive) == 0)
        return;
    FAppliedStyle = style;
    if (style.compare(Fusion, Qt::CaseInsensitive) == 0)
        QApplication::setStyle(new TEdgedFusion);
    else if (style.compare(Classic, Qt::CaseInsensitive) == 0)
        QApplication::setStyle(new TClearMenuStyle(Classic));
    else
        QApplication::setStyle(style);
}
