#pragma once

#include "lumbra/core/objects/Collections.h"

/// One entry of a menu, a toolbar or a popup: a command, a sub-menu or a separator.
/// An empty caption or image name means that of the action.
class TZentMenuItem : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(QString Name READ GetName WRITE SetName)
    Q_PROPERTY(QString ParentName READ GetParentName WRITE SetParentName)
    Q_PROPERTY(QString ActionName READ GetActionName WRITE SetActionName)
    Q_PROPERTY(QString DefaultCaption READ GetDefaultCaption WRITE SetDefaultCaption)
    Q_PROPERTY(QString Caption READ GetCaption WRITE SetCaption)
    Q_PROPERTY(QString ImageName READ GetImageName WRITE SetImageName)
    Q_PROPERTY(bool IsSeparator READ GetIsSeparator WRITE SetIsSeparator)
    Q_PROPERTY(bool IsSubItem READ GetIsSubItem WRITE SetIsSubItem)
public:
    Q_INVOKABLE TZentMenuItem() = default;

    QString GetName() const { return FName; }
    void SetName(const QString& value) { ChangeProperty(FName, value, "Name"); }
    /// Empty at the top level.
    QString GetParentName() const { return FParentName; }
    void SetParentName(const QString& value) { ChangeProperty(FParentName, value, "ParentName"); }
    QString GetActionName() const { return FActionName; }
    void SetActionName(const QString& value) { ChangeProperty(FActionName, value, "ActionName"); }
    QString GetDefaultCaption() const { return FDefaultCaption; }
    /// A new one becomes the caption too.
    void SetDefaultCaption(const QString& value);
    QString GetCaption() const { return FCaption; }
    void SetCaption(const QString& value) { ChangeProperty(FCaption, value, "Caption"); }
    QString GetImageName() const { return FImageName; }
    void SetImageName(const QString& value) { ChangeProperty(FImageName, value, "ImageName"); }
    bool GetIsSeparator() const { return FIsSeparator; }
    void SetIsSeparator(bool value) { ChangeProperty(FIsSeparator, value, "IsSeparator"); }
    bool GetIsSubItem() const { return FIsSubItem; }
    void SetIsSubItem(bool value) { ChangeProperty(FIsSubItem, value, "IsSubItem"); }

private:
    QString FName;
    QString FParentName;
    QString FActionName;
    QString FDefaultCaption;
    QString FCaption;
    QString FImageName;
    bool FIsSeparator = false;
    bool FIsSubItem = false;
};

/// Owns the entries of one menu as a flat list in display order; their parent names make it a tree.
/// A parent must be added before its children. Names ignore case.
class TZentMenu : public TZentObjectList<TZentMenuItem> {
    Q_OBJECT
public:
    Q_INVOKABLE TZentMenu() = default;

    using TZentObjectList::Add;
    TZentMenuItem* Add(const QString& name, const QString& parentName, const QString& actionName,
                       const QString& defaultCaption = {}, const QString& imageName = {});
    TZentMenuItem* AddSubItem(const QString& name, const QString& parentName, const QString& defaultCaption,
                              const QString& imageName = {});
    TZentMenuItem* AddSeparator(const QString& parentName);

    /// Null when there is none.
    TZentMenuItem* GetItemByName(const QString& name) const;
    /// An empty name counts the top level.
    int ChildCount(const QString& name) const;

private:
    std::unique_ptr<TZentMenuItem> CreateItem(const QString& name, const QString& parentName,
                                              const QString& defaultCaption, const QString& imageName) const;
};
