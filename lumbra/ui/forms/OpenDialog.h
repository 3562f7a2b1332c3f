#pragma once

#include "lumbra/ui/forms/DialogServices.h"
#include "platform/rtl/Hook.h"
#include "platform/rtl/Object.h"

#include <optional>

/// The desktop's file dialog. It asks about overwriting by itself: the desktop would ask about the name as it
/// was typed, and so let "x" replace x.db without a word. Main thread only.
class TOpenDialogVcl : public TObject, public IOpenDialog {
    Q_OBJECT
    Q_INTERFACES(IOpenDialog)
    Q_PROPERTY(QString InitialDir READ GetInitialDir WRITE SetInitialDir)
public:
    bool GetIsSaveDialog() const override { return FIsSaveDialog; }
    void SetIsSaveDialog(bool value) override { FIsSaveDialog = value; }
    QString GetDefaultExt() const override { return FDefaultExt; }
    void SetDefaultExt(const QString& value) override { FDefaultExt = value; }
    QString GetFileName() const override { return FFileName; }
    void SetFileName(const QString& value) override { FFileName = value; }
    QString GetFilter() const override { return FFilter; }
    void SetFilter(const QString& value) override { FFilter = value; }
    QString GetInitialDir() const override { return FInitialDir; }
    void SetInitialDir(const QString& value) override { FInitialDir = value; }
    TOpenOptions GetOptions() const override { return FOptions; }
    void SetOptions(TOpenOptions value) override { FOptions = value; }
    QString GetTitle() const override { return FTitle; }
    void SetTitle(const QString& value) override { FTitle = value; }

    QString WithDefaultExt(const QString& name) const override;
    bool Execute() override;

private:
    std::optional<QString> AskForName(const QString& proposal) const;
    bool Confirm(const QString& name) const;

    QString FDefaultExt;
    QString FFileName;
    QString FFilter;
    QString FInitialDir;
    QString FTitle;
    TOpenOptions FOptions = ofEnableSizing;
    bool FIsSaveDialog = false;
};

/// Asks the user, if there is such a file.
bool MayOverwrite(const QString& fileName);

/// Whether an open database has the file. Databases are unknown here, so start-up replaces the routine.
THook<bool(const QString& fileName)>& FileInUseHook();
/// As MayOverwrite, but tells the user that the file of an open database cannot be replaced.
bool MaySaveTo(const QString& fileName);

/// An IOpenDialog filter as Qt wants it. Patterns count in both cases, and "*.*" shows names without a dot too.
QStringList ToNameFilters(const QString& filter);
