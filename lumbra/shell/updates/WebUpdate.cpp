#include "lumbra/shell/updates/WebUpdate.h"

#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/updates/Installer.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"

#include <QDesktopServices>
#include <QFormLayout>
#include <QScopeGuard>
#include <QUrl>

namespace {

/// A bar counts in an int, which the bytes of a file may exceed.
constexpr int ProgressSteps = 1000;

bool ShowError(const QString& message)
{
    ShowMessageDlg(message, mtError);
    return false;
}

} // namespace

TfrmWebUpdate::TfrmWebUpdate(const QString& installedVersion, const QString& latestVersion, const TUpdateInfo& info)
    : TMessageWindow(Localize("Check for update")), FInfo(info), FLatestVersion(latestVersion)
{
    const IUxGuide& guide = GetUxGuide();
    Content().addWidget(CreateVersionBox(installedVersion));
    FUpdateButton = new TZentButton(Localize("Download and Install"), mrNone, this);
    FUpdateButton->setMinimumHeight(2 * guide.GetCommandButtonHeight());
    FUpdateButton->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    FUpdateButton->OnClick = {this, &TfrmWebUpdate::UpdateButtonClick};
    FUpdateButton->setFocus();
    Content().addWidget(FUpdateButton);
    AddShortcut(Qt::Key_Escape, [this] { Close(); });
}

QWidget* TfrmWebUpdate::CreateVersionBox(const QString& installedVersion)
{
    const IUxGuide& guide = GetUxGuide();
    auto* box = new TZentGroupBox(Localize("New version available:"), this);
    auto* rows = new QFormLayout(box);
    const auto addRow = [&](const char* caption, const QString& value) {
        rows->addRow(new TZentLabel(Localize(caption), box), new TZentLabel(value, box));
    };
    addRow("Product name:", FInfo.ProductName);
    addRow("Publisher:", FInfo.CompanyName);
    rows->addItem(new QSpacerItem(0, guide.GetSpacingUnrelatedControlsVert()));
    addRow("Installed version:", installedVersion);
    addRow("Latest version:", FLatestVersion);

    auto* bevel = new QFrame(box);
    bevel->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    rows->addRow(bevel);

    FFileTextLabel = new TZentLabel({}, box);
    FFileTextLabel->SetName("lblFileText");
    FManualDownloadLabel = new QLabel(Format("<a href=\"%s\">%s</a>", FInfo.UrlInstaller.toHtmlEscaped(),
                                             Localize("Manual download").toHtmlEscaped()),
                                      box);
    FManualDownloadLabel->setOpenExternalLinks(true);
    FManualDownloadLabel->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    auto* statusLine = new QHBoxLayout;
    statusLine->addWidget(FFileTextLabel, 1);
    statusLine->addWidget(FManualDownloadLabel);
    rows->addRow(statusLine);

    FProgressBar = new TZentProgressBar(box);
    FProgressBar->setMaximum(ProgressSteps);
    FProgressBar->setMinimumWidth(70 * guide.GetHorzBaseUnits());
    rows->addRow(FProgressBar);
    return box;
}

void TfrmWebUpdate::UpdateButtonClick(QObject*)
{
    FAborting = FDownloading;
    if (FAborting)
        return;
    FManualDownloadLabel->hide();
    try {
        if (DoDownload())
            SetModalResult(mrOk);
    } catch (...) {
        ShowFailure(Localize("Error downloading new version."));
        throw;
    }
}

bool TfrmWebUpdate::DoDownload()
{
    SetDownloading(true);
    const auto idle = qScopeGuard([this] { SetDownloading(false); });
    TBreathing breathing(FUpdateButton);
    const auto isCancelled = [&] {
        breathing.Breathe();
        return FAborting;
    };
    const auto showProgress = [this](const TTransferProgress& progress) {
        if (progress.TotalToReceive > 0)
            FProgressBar->setValue(int(progress.Received * ProgressSteps / progress.TotalToReceive));
    };

    TInstaller installer(FInfo, FLatestVersion);
    FFileTextLabel->setText(Localize("Downloading file %s", installer.FileName()));
    const bool downloaded = installer.DownloadInstaller({.IsCancelled = isCancelled, .OnProgress = showProgress});
    const bool intact = downloaded && installer.CheckMD5();
    const bool genuine = intact && installer.IsGenuine();
    if (FAborting) {
        ShowFailure(Localize("Download aborted."));
        return false;
    }
    if (genuine)
        return RunInstaller(installer);
    if (downloaded && !intact) {
        ShowFailure(Localize("Setup file failed MD5 check!"));
        return false;
    }
    FFileTextLabel->clear();
    return ShowError(Localize(downloaded ? "Error downloading file!" : "Cannot download data!"));
}

bool TfrmWebUpdate::RunInstaller(TInstaller& installer)
{
    installer.Keep();
    return QDesktopServices::openUrl(QUrl::fromLocalFile(installer.FileName())) ||
           ShowError(Localize("Cannot execute setup!"));
}

void TfrmWebUpdate::SetDownloading(bool value)
{
    FDownloading = value;
    FUpdateButton->SetCaption(Localize(value ? "Cancel" : "Download and Install"));
    FProgressBar->setValue(0);
}

void TfrmWebUpdate::ShowFailure(const QString& status)
{
    FFileTextLabel->setText(status);
    FManualDownloadLabel->show();
}

void ShowVersionCheckResult(const QString& installedVersion, const QString& latestVersion, TCheckMode mode,
                            const TUpdateInfo& info)
{
    if (!latestVersion.isEmpty() && CompareVersions(installedVersion, latestVersion) < 0) {
        const bool installing = TfrmWebUpdate(installedVersion, latestVersion, info).ShowModal() == mrOk;
        if (installing && TForm::MainForm())
            TForm::MainForm()->Close();
    } else if (mode == TCheckMode::Silent) {
        return;
    } else if (latestVersion.isEmpty()) {
        ShowMessageDlg(Localize("Could not connect to %s. Please check your Internet connection.", info.UrlHomePage),
                       mtWarning);
    } else {
        ShowMessageDlg(Localize("You are running the most recent version of") + u' ' + info.ProductName + ": " +
                           installedVersion + u'.',
                       mtInformation);
    }
}
