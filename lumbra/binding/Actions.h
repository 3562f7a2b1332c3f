#pragma once

#include "lumbra/core/objects/Collections.h"

#include <QKeySequence>

/// A command as a view model declares it. The controls that show it are bound to its properties, so
/// changing one here changes all of them.
class TZentAction : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(QString Name READ GetName WRITE SetName)
    Q_PROPERTY(QString DefaultCaption READ GetDefaultCaption WRITE SetDefaultCaption)
    Q_PROPERTY(QString Caption READ GetCaption WRITE SetCaption)
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)
    Q_PROPERTY(bool Visible READ GetVisible WRITE SetVisible)
    Q_PROPERTY(QString ImageName READ GetImageName WRITE SetImageName)
    Q_PROPERTY(TNotifyEvent OnExecute READ GetOnExecute WRITE SetOnExecute)
    Q_PROPERTY(QKeySequence Shortcut READ GetShortcut WRITE SetShortcut)
public:
    Q_INVOKABLE TZentAction() = default;

    QString GetName() const { return FName; }
    void SetName(const QString& value) { ChangeProperty(FName, value, "Name"); }
    QString GetDefaultCaption() const { return FDefaultCaption; }
    /// A new one becomes the caption too.
    void SetDefaultCaption(const QString& value);
    QString GetCaption() const { return FCaption; }
    void SetCaption(const QString& value) { ChangeProperty(FCaption, value, "Caption"); }
    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value) { ChangeProperty(FEnabled, value, "Enabled"); }
    bool GetVisible() const { return FVisible; }
    void SetVisible(bool value) { ChangeProperty(FVisible, value, "Visible"); }
    QString GetImageName() const { return FImageName; }
    void SetImageName(const QString& value) { ChangeProperty(FImageName, value, "ImageName"); }
    TNotifyEvent GetOnExecute() const { return FOnExecute; }
    void SetOnExecute(const TNotifyEvent& value) { ChangeProperty(FOnExecute, value, "OnExecute"); }
    /// Empty for none.
    QKeySequence GetShortcut() const { return FShortcut; }
    void SetShortcut(const QKeySequence& value) { ChangeProperty(FShortcut, value, "Shortcut"); }

private:
    QString FName;
    QString FDefaultCaption;
    QString FCaption;
    bool FEnabled = true;
    bool FVisible = true;
    QString FImageName;
    TNotifyEvent FOnExecute;
    QKeySequence FShortcut;
};

/// Owns the commands of a view model.
class TZentActionList : public TZentObjectList<TZentAction> {
    Q_OBJECT
public:
    Q_INVOKABLE TZentActionList() = default;

    using TZentObjectList::Add;
    TZentAction* Add(const QString& name, const QString& defaultCaption, const QString& imageName,
                     const QKeySequence& shortcut = QKeySequence());
    TZentAction* Add(const QString& name, const QString& defaultCaption, const QString& imageName,
                     const TNotifyEvent& onExecute, const QKeySequence& shortcut = QKeySequence());

    /// Case matters. Null when there is none.
    TZentAction* GetItemByName(const QString& name) const;
};
