#pragma once

#include "lumbra/core/threads/Async.h"
#include "platform/data/DataSource.h"

class TLumbraMainViewModel;

/// Writes what header and status bar say about the current database, object and record into the main view model,
/// which owns it. Each text follows a moment later, once for a burst of changes. Main thread only.
class TStatusTexts : public TObject {
    Q_OBJECT
public:
    explicit TStatusTexts(TLumbraMainViewModel& main);

private:
    void MainChanged(QObject* sender, const QString& propertyName);
    void QueueDescriptions();
    void UpdateStatusDescriptions();
    void FollowRows();
    void QueueRecordNumber();
    void UpdateRecordNumberStatus();

    TLumbraMainViewModel& FMain;
    /// Listens to the rows of the grid that has the focus, or else of the tab on show.
    TDataSource FRows;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
