#pragma once

#include "platform/ui/Form.h"
#include "platform/ui/Placement.h"

class TStringList;

/// Where forms keep their placements: one line for each, its name, "=" and the text of a TWindowPlacement.
class IPlacementSettings {
public:
    virtual ~IPlacementSettings() = default;

    virtual TStringList* GetPlacements() const = 0;
    virtual void SetPlacements(TStringList* value) = 0;
};

Q_DECLARE_INTERFACE(IPlacementSettings, "{80B652B5-549C-4CED-9206-6DA064889FBB}")

/// Nothing without the placement service, without a line for that name, and for a damaged line, which is logged.
std::optional<TWindowPlacement> FindStoredPlacement(const QString& formName);

/// A form that, with PersistPlacement, stores its size, place and state under its name when it closes and opens
/// that way the next time, on the main form's monitor.
class TZentForm : public TForm {
    Q_OBJECT
    Q_PROPERTY(bool PersistPlacement READ GetPersistPlacement WRITE SetPersistPlacement)
public:
    explicit TZentForm(QWidget* owner = nullptr) : TForm(owner) {}

    bool GetPersistPlacement() const { return FPersistPlacement; }
    void SetPersistPlacement(bool value) { FPersistPlacement = value; }

protected:
    void DoClose() override;
    void Place() override;

private:
    bool FPersistPlacement = false;
};

/// The form of every view and dialog of the program. It has the main font, and unless it is given a size it
/// grows from a small default to what its content asks for. It is selected while it is the active window.
class TViewForm : public TZentForm {
    Q_OBJECT
    Q_PROPERTY(bool HideBorder READ GetHideBorder WRITE SetHideBorder)
    Q_PROPERTY(bool Selected READ GetSelected WRITE SetSelected)
    Q_PROPERTY(TNotifyEvent OnSelectedChanged MEMBER OnSelectedChanged)
public:
    explicit TViewForm(QWidget* owner = nullptr);

    TNotifyEvent OnSelectedChanged;

    bool GetHideBorder() const { return windowFlags().testFlag(Qt::FramelessWindowHint); }
    void SetHideBorder(bool value) { SetFrame(value ? TFormFrame::None : TFormFrame::Sizeable); }
    bool GetSelected() const { return FSelected; }
    void SetSelected(bool value);

    /// Shows the form modally and has it freed afterwards: it must be on the heap.
    Q_INVOKABLE void Execute(QObject* sender);

protected:
    void Place() override;
    void changeEvent(QEvent* event) override;

private:
    QSize FDefaultSize;
    bool FSelected = false;
};
