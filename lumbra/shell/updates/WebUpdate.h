#pragma once

#include "lumbra/shell/updates/Versions.h"
#include "lumbra/ui/forms/MessageWindow.h"

class QLabel;
class TInstaller;
class TZentLabel;
class TZentProgressBar;

/// Offers a newer version, downloads and checks it, and has the desktop open it. It ends with mrOk once that has
/// happened, and cannot be closed during a download. Main thread only.
class TfrmWebUpdate : public TMessageWindow {
    Q_OBJECT
public:
    TfrmWebUpdate(const QString& installedVersion, const QString& latestVersion, const TUpdateInfo& info);

protected:
    bool CloseQuery() override { return !FDownloading && TMessageWindow::CloseQuery(); }

private:
    QWidget* CreateVersionBox(const QString& installedVersion);
    void UpdateButtonClick(QObject* sender);
    /// True when the desktop has the package.
    bool DoDownload();
    bool RunInstaller(TInstaller& installer);
    void SetDownloading(bool value);
    /// With the link beside it.
    void ShowFailure(const QString& status);

    TUpdateInfo FInfo;
    QString FLatestVersion;
    TZentLabel* FFileTextLabel = nullptr;
    QLabel* FManualDownloadLabel = nullptr;
    TZentProgressBar* FProgressBar = nullptr;
    TZentButton* FUpdateButton = nullptr;
    bool FDownloading = false;
    bool FAborting = false;
};

enum class TCheckMode {
    /// The user has asked, and is told every outcome.
    Asked,
    /// Only a newer version is shown.
    Silent
};

/// An empty latest version means that the server gave none. After an update has begun, the main window is closed.
void ShowVersionCheckResult(const QString& installedVersion, const QString& latestVersion, TCheckMode mode,
                            const TUpdateInfo& info);
