#include "lumbra/shell/updates/VersionCheck.h"

#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Rtti.h"
#include "platform/rtl/Streams.h"
#include "platform/system/Packages.h"
#include "platform/ui/Modal.h"
#include "tests/support/dialogs/DialogDriver.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/http/RecordingServer.h"

#include <QCryptographicHash>
#include <QDesktopServices>
#include <QDir>
#include <QLabel>
#include <QThread>
#include <QTimer>
#include <QUrl>

/// Stands in for the desktop, which would install the package.
class TPackageOpener : public QObject {
    Q_OBJECT
public:
    TPackageOpener() { QDesktopServices::setUrlHandler("file", this, "Open"); }
    ~TPackageOpener() override { QDesktopServices::unsetUrlHandler("file"); }

    Q_INVOKABLE void Open(const QUrl& url)
    {
        Opened.append(ReadFileBytes(url.toLocalFile()));
        QFileInfo(url.toLocalFile()).dir().removeRecursively();
    }

    QByteArrayList Opened;
};

namespace {

class Update : public testing::Test {
protected:
    Update()
    {
        for (const QString key : {"publisher", "stranger"}) {
            Tool("openssl", {"ecparam", "-genkey", "-name", "prime256v1", "-out", key + ".key"});
            Tool("openssl", {"pkey", "-in", key + ".key", "-pubout", "-out", key + ".pem"});
        }
    }

    void Tool(const QString& program, const QStringList& arguments) { RunTool(program, arguments, Folder.Path()); }

    /// The announced version is 5.4, whatever the package holds.
    void Publish(const QString& version, const QString& signer)
    {
        Folder.Write("version.txt", "5.4\r\n");
        Folder.Write("tree/DEBIAN/control",
                     Format("Package: lumbra\nVersion: %s\nArchitecture: %s\nMaintainer: m\nDescription: d\n", version,
                            MachineArchitecture())
                         .toUtf8());
        Tool("dpkg-deb", {"--nocheck", "--build", "tree", "lumbra.deb"});
        Folder.Write("lumbra.md5",
                     QCryptographicHash::hash(Folder.Read("lumbra.deb"), QCryptographicHash::Md5).toHex() +
                         "  lumbra.deb");
        Tool("openssl", {"dgst", "-sha256", "-sign", signer + ".key", "-out", "lumbra.deb.sig", "lumbra.deb"});
    }

    void Check(TCheckMode mode, const QString& installed = "5.3.4.439")
    {
        Checker.StartVersionCheck(installed, Info, mode);
        ASSERT_TRUE(WaitUntil([&] { return !Checker.GetVersionCheckRunning(); }));
    }

    /// Presses the dialog's button, and answers its status line or else the message that follows.
    QString Install(const std::function<void(QDialog&)>& before = {})
    {
        QString status;
        bool hadMessage = false;
        ModalHook().Redirect([&](QDialog& dialog) {
            dialog.show();
            auto* line = dialog.findChild<QLabel*>("lblFileText");
            if (!line) {
                hadMessage = true;
                status = CheckedCast<TMessageForm>(&dialog)->GetMessage();
                return 0;
            }
            if (before)
                before(dialog);
            PressButton(dialog, "Download and Install");
            status = hadMessage ? status : line->text();
            return 0;
        });
        Check(TCheckMode::Silent);
        ModalHook().Restore();
        return status;
    }

    TTempFolder Folder;
    std::atomic<bool> Stalled = false;
    TRecordingServer Server{[this](const TServerRequest& request) {
        while (Stalled && request.Path.endsWith(".deb"))
            QThread::msleep(10);
        const QString name = request.Path.mid(1);
        return QFile::exists(Folder.Path(name)) ? THttpResponse{200, Folder.Read(name)}
                                                : THttpResponse{404, "404 gone"};
    }};
    TUpdateInfo Info{"Maker",
                     "Lumbra",
                     "home",
                     Server.Url("/version.txt"),
                     Server.Url("/lumbra.deb"),
                     Server.Url("/lumbra.md5"),
                     Folder.Path("publisher.pem")};
    TPackageOpener Desktop;
    TVersionCheck Checker;
};

TEST_F(Update, OnlyAVersionCountsAsAnAnswer)
{
    const QString unreachable = "Could not connect to home. Please check your Internet connection.";
    const std::pair<QByteArray, QString> cases[] = {
        {"", unreachable},
        {"<html>Please log in", unreachable},
        {"5.3.4.439\n", "You are running the most recent version of Lumbra: 5.3.4.439."}};
    for (const auto& [text, message] : cases) {
        if (!text.isEmpty())
            Folder.Write("version.txt", text);
        TDialogDriver user({Pressing("OK")});
        Check(TCheckMode::Silent);
        Check(TCheckMode::Asked);
        EXPECT_EQ(user.Texts().value(0).trimmed(), message);
    }
    EXPECT_GT(Checker.LastVersionCheckTime, 0);
}

TEST_F(Update, OnlyTheGoodPackageIsOpened)
{
    const QString refused = "Error downloading file!";
    const struct {
        QString Version, Signer, Removed, Spoiled, Outcome;
    } cases[] = {{"5.4", "publisher", "lumbra.deb", "", "Cannot download data!"},
                 {"5.4", "publisher", "", "lumbra.md5", "Setup file failed MD5 check!"},
                 {"5.4", "publisher", "lumbra.deb.sig", "", refused},
                 {"5.4", "stranger", "", "", refused},
                 {"5.2", "publisher", "", "", refused}};
    for (const auto& [version, signer, removed, spoiled, outcome] : cases) {
        Publish(version, signer);
        QFile::remove(Folder.Path(removed));
        if (!spoiled.isEmpty())
            Folder.Write(spoiled, QByteArray(32, 'A') + " x");
        EXPECT_EQ(Install(), outcome) << version << signer << removed << spoiled;
    }
    EXPECT_EQ(Desktop.Opened.size(), 0);

    Publish("5.4", "publisher");
    Install();
    EXPECT_EQ(Desktop.Opened, QByteArrayList{Folder.Read("lumbra.deb")});

    Folder.Write("lumbra.md5", Folder.Read("lumbra.md5").toUpper());
    Install();
    EXPECT_EQ(Desktop.Opened.size(), 2);
}

TEST_F(Update, ADownloadCanBeCancelled)
{
    Publish("5.4", "publisher");
    Stalled = true;
    const QString status =
        Install([](QDialog& dialog) { QTimer::singleShot(0, &dialog, [&dialog] { PressButton(dialog, "Cancel"); }); });
    Stalled = false;

    EXPECT_EQ(status, "Download aborted.");
    EXPECT_EQ(Desktop.Opened.size(), 0);
}

} // namespace

#include "UpdateTest.moc"
