#pragma once

#include "lumbra/core/objects/Collections.h"

/// One extension, with its full stop, and whether its files should open with this program.
class TFileAssociation : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(bool Selected READ GetSelected WRITE SetSelected)
    Q_PROPERTY(QString Extension READ GetExtension WRITE SetExtension)
public:
    Q_INVOKABLE TFileAssociation() = default;

    bool GetSelected() const { return FSelected; }
    void SetSelected(bool value) { ChangeProperty(FSelected, value, "Selected"); }
    QString GetExtension() const { return FExtension; }
    void SetExtension(const QString& value) { ChangeProperty(FExtension, value, "Extension"); }

private:
    bool FSelected = true;
    QString FExtension;
};

/// The extensions that the user may give to this program, as the desktop had them at the last Refresh.
/// Only the user's own desktop settings are read and changed. Main thread only.
class TFileAssociationList : public TZentObjectList<TFileAssociation> {
    Q_OBJECT
public:
    Q_INVOKABLE TFileAssociationList() { Refresh(); }

    /// One item for each extension that is always offered or opens with this program now, sorted.
    void Refresh();
    /// Tells the desktop of the items whose choice differs from the last Refresh, and refreshes; that also
    /// after a failure, which is raised.
    void Apply();

private:
    QStringList FAssociated;
};
