#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/ui/controls/Scaling.h"

#include <QPointer>

#include <algorithm>

/// The margins, spacings and minimum sizes of all windows, in logical pixels. They follow from two base units,
/// the average width and the height of a letter in the main form's font, and so grow with that font.
class IUxGuide {
public:
    virtual ~IUxGuide() = default;

    virtual int GetHorzBaseUnits() const = 0;
    virtual int GetVertBaseUnits() const = 0;
    /// The main form's font; the application's while there is none.
    virtual QFont GetMainFont() const = 0;
    virtual QWidget* GetMainForm() const = 0;
    virtual void SetMainForm(QWidget* form) = 0;
    /// Measures again. A change of the main form's font or style does that by itself.
    virtual void CheckModified() = 0;

    int GetCommandButtonWidth() const { return std::max(Horz(50), 75); }
    int GetCommandButtonHeight() const { return std::max(Vert(12), 24); }
    int GetCheckBoxHeight() const { return Vert(10); }
    int GetComboBoxHeight() const { return GetTextBoxHeight(); }
    int GetOptionButtonHeight() const { return Vert(10); }
    int GetTextBoxHeight() const { return GetTextLabelHeight() + 8; }
    int GetTextLabelHeight() const { return Vert(8); }
    int GetScreenTextHeight() const { return Vert(8); }
    int GetProgressBarHeight() const { return Vert(8); }
    int GetRadioButtonHeight() const { return Vert(10); }
    int GetSliderHeight() const { return Vert(15); }
    int GetDefaultMemoHeight() const { return GetTextBoxHeight() * 10; }
    int GetDefaultGridHeight() const { return GetTextBoxHeight() * 10; }
    int GetDefaultSplitterWidth() const { return std::max(Horz(2), 5); }
    int GetDefaultSplitterHeight() const { return GetDefaultSplitterWidth(); }

    int GetSpacingDialogBoxMarginVert() const { return Vert(7); }
    int GetSpacingDialogBoxMarginHorz() const { return Horz(7); }
    int GetSpacingTextParagraphVert() const { return Vert(7); }
    int GetSpacingTextLabelVert() const { return Vert(3); }
    int GetSpacingTextLabelHorz() const { return Horz(3); }
    int GetSpacingRelatedControlsHorz() const { return Horz(2); }
    int GetSpacingRelatedControlsVert() const { return Vert(2); }
    int GetSpacingUnrelatedControlsHorz() const { return Horz(5); }
    int GetSpacingUnrelatedControlsVert() const { return Vert(5); }
    int GetSpacingFirstControlInGroupBoxVert() const { return Vert(11); }
    int GetSpacingFirstControlInGroupBoxHorz() const { return Horz(4); }
    int GetSpacingBetweenControlsInGroupBoxVert() const { return Vert(2); }
    int GetSpacingLastControlInGroupBoxVert() const { return Vert(7); }
    int GetSpacingBetweenButtonsVert() const { return Vert(4); }
    int GetSpacingBetweenButtonsHorz() const { return Horz(4); }
    int GetSpacingFromLeftEdgeOfGroupBoxHorz() const { return Horz(6); }
    int GetSpacingSmallestSpaceBetweenControlsHorz() const { return Horz(2); }
    int GetSpacingSmallestSpaceBetweenControlsVert() const { return Vert(2); }
    int GetSpacingTextLabelBesideControlVert() const { return Vert(3); }
    int GetSpacingCheckBoxBesideButtonVert() const { return Vert(2); }

private:
    /// Dialog units: a quarter of a letter's width, an eighth of its height.
    int Horz(int units) const { return MulDiv(units, GetHorzBaseUnits(), 4); }
    int Vert(int units) const { return MulDiv(units, GetVertBaseUnits(), 8); }
};

Q_DECLARE_INTERFACE(IUxGuide, "{C066A258-30C6-4D25-93F7-FDF19DA35D73}")

/// Measures the main form's font and notifies "BaseUnits" when that changes the metrics. Main thread only.
class TUxGuide : public TNotifyPropertyChanged, public IUxGuide {
    Q_OBJECT
    Q_INTERFACES(IUxGuide)
public:
    TUxGuide();

    int GetHorzBaseUnits() const override { return BaseUnits().width(); }
    int GetVertBaseUnits() const override { return BaseUnits().height(); }
    QFont GetMainFont() const override;
    QWidget* GetMainForm() const override { return FMainForm; }
    void SetMainForm(QWidget* form) override;
    void CheckModified() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QSize BaseUnits() const;

    QPointer<QWidget> FMainForm;
    QSize FBaseUnits;
};

/// The program's guide. It lives as long as the application.
TUxGuide& GetUxGuide();

/// The size of the 52 letters from A to z in one line.
QSize AlphabetExtent(const QFont& font);

/// Runs layout code now and again whenever the guide's metrics change.
class IUxGuideNotify {
public:
    virtual ~IUxGuideNotify() = default;

    /// The procedure gets the target, and is forgotten when that ends.
    virtual void Add(QObject* target, const TNotifyEvent& proc) = 0;
    virtual void Remove(QObject* target, const TNotifyEvent& proc) = 0;
};

Q_DECLARE_INTERFACE(IUxGuideNotify, "{78A4720C-424A-4BB8-A778-4F6A05120F57}")

/// A member of the control or form whose layout it keeps. Procedures run in the order in which they were added.
class TUxGuideNotify : public TObject, public IUxGuideNotify {
    Q_OBJECT
    Q_INTERFACES(IUxGuideNotify)
public:
    TUxGuideNotify();

    void Add(QObject* target, const TNotifyEvent& proc) override;
    void Remove(QObject* target, const TNotifyEvent& proc) override;

private:
    struct TNotifyItem {
        QPointer<QObject> Target;
        TNotifyEvent Proc;

        bool operator==(const TNotifyItem&) const = default;
    };

    void GuideChanged(QObject* sender, const QString& propertyName);

    QList<TNotifyItem> FItems;
};
