#pragma once

#include "platform/ui/ControlTypes.h"
#include "platform/ui/Font.h"

#include <QWidget>

#include <memory>

/// A tool tip that shows the text as it is; Qt would take "<b>" in a table's name for HTML.
QString PlainToolTip(const QString& text);
/// "&Save" as it is read: without the marks of its accelerator key.
QString StripAccelerators(const QString& caption);

/// A Qt widget class with what every control of ours has: it announces its end, and with PUBLISHED_CONTROL
/// in the derived class bindings find these properties by name. Main thread only, as all widgets.
template <class QtWidget>
class TControl : public TAnnouncing<QtWidget> {
public:
    using TAnnouncing<QtWidget>::TAnnouncing;
    /// Qt's destructors may still emit signals, when the events that they would raise are gone already.
    ~TControl() override { QObject::disconnect(this, nullptr, this, nullptr); }

    QString GetName() const { return this->objectName(); }
    virtual void SetName(const QString& value) { this->setObjectName(value); }
    /// The control's own wish, whatever the state of its parents; the same holds for Visible.
    bool GetEnabled() const { return !this->testAttribute(Qt::WA_ForceDisabled); }
    void SetEnabled(bool value) { this->setEnabled(value); }
    bool GetVisible() const { return this->isWindow() ? this->isVisible() : !IsHiddenOnPurpose(); }
    void SetVisible(bool value) { this->setVisible(value); }
    qint64 GetTag() const { return FTag; }
    void SetTag(qint64 value) { FTag = value; }

    QString GetHint() const { return FHint; }
    void SetHint(const QString& value)
    {
        FHint = value;
        this->setToolTip(PlainToolTip(value));
    }

    /// Changing this object changes the control's font. The colour of text comes from the palette.
    TFont* GetFont()
    {
        if (!FFont)
            FFont = std::make_unique<TFont>();
        FFont->OnChange = nullptr;
        FFont->Assign(this->font());
        FFont->OnChange = {this, [this](QObject*) { this->setFont(FFont->ToQFont()); }};
        return FFont.get();
    }
    /// Copies the font; null brings the parent's back.
    void SetFont(TFont* value) { this->setFont(value ? value->ToQFont() : QFont()); }

private:
    bool IsHiddenOnPurpose() const { return this->isHidden() && this->testAttribute(Qt::WA_WState_ExplicitShowHide); }

    QString FHint;
    qint64 FTag = 0;
    std::unique_ptr<TFont> FFont;
};

/// Follows Q_OBJECT in a class derived from TControl, which as a template cannot publish anything itself.
#define PUBLISHED_CONTROL                                                                                              \
    Q_PROPERTY(QString Name READ GetName WRITE SetName)                                                                \
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)                                                          \
    Q_PROPERTY(bool Visible READ GetVisible WRITE SetVisible)                                                          \
    Q_PROPERTY(qint64 Tag READ GetTag WRITE SetTag)                                                                    \
    Q_PROPERTY(QString Hint READ GetHint WRITE SetHint)                                                                \
    Q_PROPERTY(TFont* Font READ GetFont WRITE SetFont)
