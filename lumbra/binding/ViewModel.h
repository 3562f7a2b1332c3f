#pragma once

#include "lumbra/core/objects/Collections.h"

#include <QPointer>

/// The state and the commands of one screen. It knows no view: bindings carry its published properties
/// there and the view's events back to its published methods. Main thread only.
class TViewModel : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(QString Title READ GetTitle WRITE SetTitle)
    Q_PROPERTY(bool Selected READ GetSelected WRITE SetSelected)
public:
    Q_INVOKABLE TViewModel() = default;

    QString GetTitle() const { return FTitle; }
    void SetTitle(const QString& value) { ChangeProperty(FTitle, value, "Title"); }
    bool GetSelected() const { return FSelected; }
    virtual void SetSelected(bool value) { ChangeProperty(FSelected, value, "Selected"); }
    /// What the view factory created for this view model; not owned, and null after its end.
    QObject* GetViewContainer() const { return FViewContainer; }
    void SetViewContainer(QObject* value) { FViewContainer = value; }

    virtual bool IsSplashScreen() const { return false; }
    virtual bool IsMainViewModel() const { return false; }

private:
    QString FTitle;
    bool FSelected = false;
    QPointer<QObject> FViewContainer;
};

/// Owns view models and keeps at most one of them selected. An item that sets its flag, or comes with it
/// set, becomes the selection; one that clears its own stays selected until the list changes.
/// Observers of properties hear "Selected" with the list as the sender.
class TViewModelList : public TZentObjectList<TViewModel>, public INotifyPropertyChanged {
    Q_OBJECT
    Q_INTERFACES(INotifyPropertyChanged)
    Q_PROPERTY(TViewModel* Selected READ GetSelected WRITE SetSelected)
public:
    Q_INVOKABLE TViewModelList() = default;
    ~TViewModelList() override;

    TViewModel* GetSelected() const { return FSelected; }
    void SetSelected(TViewModel* value);

    using TZentObjectListBase::AddObserver;
    using TZentObjectListBase::RemoveObserver;
    void AddObserver(const TPropertyChangedEvent& observer) override { FNotifier.AddObserver(observer); }
    void RemoveObserver(const TPropertyChangedEvent& observer) override { FNotifier.RemoveObserver(observer); }
    void NotifyPropertyChanged(QObject* sender, const QString& propertyName) override;

protected:
    void DoNotify(QObject* item, TZentCollectionNotification action) override;
    void ItemPropertyChanged(QObject* sender, const QString& propertyName) override;

private:
    void UpdateFlags();
    /// Runs the step while flags and selection may disagree; false when it has freed the list.
    bool WhileSelecting(const std::function<void()>& step);
    TViewModel* FlaggedItem() const;

    TViewModel* FSelected = nullptr;
    TEndWatch FSelectedEnd;
    /// Announced as leaving, but still in the list.
    QList<QObject*> FLeaving;
    int FSelectingDepth = 0;
    TNotifyPropertyChanged FNotifier;
};
