#pragma once

#include <QList>
#include <QPointer>

class TDLSQLiteMetadata;
class TLumbraMainViewModel;

/// The open databases that have the file, as their own or attached.
QList<TDLSQLiteMetadata*> DatabasesUsing(const TLumbraMainViewModel& main, const QString& fileName);

/// Takes the program's hands off the current database's file while that is being replaced: a connection that stayed
/// open would go on working in the old one. The main view model owns it.
class TRepairPause {
public:
    explicit TRepairPause(TLumbraMainViewModel& main) : FMain(main) {}

    /// Asks about unfinished work first, and raises EAbort when the user cancels.
    void Begin();
    /// Brings back keys, extensions and attached files. A failure goes to the program's exception handler.
    void End();

private:
    TLumbraMainViewModel& FMain;
    QList<QPointer<TDLSQLiteMetadata>> FClosed;
};
