#pragma once

#include "lumbra/shell/common/Events.h"
#include "platform/rtl/StringList.h"

class QAction;
class QMenu;
class QWidget;

/// Where a list of recent files comes from, and what choosing one does.
struct TRecentFileSource {
    /// The published list of names.
    QObject* Source;
    QString PropertyName;
    /// The ordinary command for opening such a file; the list is disabled with it.
    const QAction* OpenAction;
    TFileEvent Handler;
};

/// Fills one sub-menu, which owns it, with recent files. Main thread only.
class TRecentFileList : public TObject {
    Q_OBJECT
    Q_PROPERTY(TStringList* Items READ GetItems)
public:
    TRecentFileList(QMenu& menu, TRecentFileSource source);

    TStringList* GetItems() { return &FItems; }

private:
    void UpdateEnabled();
    void Fill();

    QMenu& FMenu;
    TRecentFileSource FSource;
    TStringList FItems;
};

/// For each sub-menu of the menu or menu bar that was made from the item of that name.
void RegisterRecentFileList(const QWidget& holder, const QString& itemName, const TRecentFileSource& source);
