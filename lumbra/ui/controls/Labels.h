#pragma once

// Controls that only show something. All of them show plain text: left to itself, Qt takes a "<b>" in a
// message from a database for HTML.

#include "platform/ui/Control.h"

#include <QLabel>
#include <QProgressBar>
#include <QStatusBar>

/// An "&" in the caption marks an accelerator only once the label has a buddy.
class TZentLabel : public TControl<QLabel> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Caption READ text WRITE setText)
    Q_PROPERTY(ControlTypes::TAlignment Alignment READ GetAlignment WRITE SetAlignment)
    Q_PROPERTY(ControlTypes::TTextLayout Layout READ GetLayout WRITE SetLayout)
    Q_PROPERTY(bool WordWrap READ wordWrap WRITE setWordWrap)
    Q_PROPERTY(TNotifyEvent OnResize MEMBER OnResize)
public:
    explicit TZentLabel(const QString& caption = {}, QWidget* parent = nullptr);

    TNotifyEvent OnResize;

    TAlignment GetAlignment() const;
    void SetAlignment(TAlignment value);
    TTextLayout GetLayout() const;
    void SetLayout(TTextLayout value);

protected:
    void resizeEvent(QResizeEvent* event) override;
};

/// For a label and an edit that no layout places; nothing happens without an edit.
void CenterLabelOnEdit(QWidget& label, const QWidget* edit);

class TZentProgressBar : public TControl<QProgressBar> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(int Min READ minimum WRITE setMinimum)
    Q_PROPERTY(int Max READ maximum WRITE setMaximum)
    Q_PROPERTY(int Position READ value WRITE setValue)
public:
    explicit TZentProgressBar(QWidget* parent = nullptr) : TControl(parent) { setValue(0); }
};

/// A row of panels of equal width. A text that is too long for its panel is cut, and never widens the window.
class TZentStatusBar : public TControl<QStatusBar> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(bool SimplePanel READ GetSimplePanel WRITE SetSimplePanel)
    Q_PROPERTY(QString SimpleText READ GetSimpleText WRITE SetSimpleText)
    Q_PROPERTY(bool ParentFont READ GetParentFont WRITE SetParentFont)
public:
    explicit TZentStatusBar(QWidget* parent = nullptr) : TControl(parent) {}

    TZentLabel* AddPanel();

    bool GetSimplePanel() const { return FPanels.size() == 1; }
    /// Either value leaves exactly one panel.
    void SetSimplePanel(bool value);
    /// Empty, and not to be changed, unless there is exactly one panel.
    QString GetSimpleText() const;
    void SetSimpleText(const QString& value);
    bool GetParentFont() const { return !testAttribute(Qt::WA_SetFont); }
    void SetParentFont(bool value);

private:
    QList<TZentLabel*> FPanels;
};
