#include "lumbra/shell/tools/backup/BackupDialog.h"

#include "tests/lumbra/shell/ShellFixture.h"
#include "tests/support/files/TestFiles.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

using testing::UnorderedElementsAre;

namespace {

class BackupDialog : public TShellFixture {
protected:
    BackupDialog()
    {
        Dialog.OpenDialog().SetInitialDir(Folder.Path());
        Dialog.show();
        Dialog.findChild<QLineEdit*>()->setText("copy.db");
    }

    QString Status() const { return Dialog.findChild<QLabel*>("lblProgress")->text(); }
    bool CanStart() const { return Dialog.findChild<QPushButton*>("btnStart")->isEnabled(); }

    TTestDatabase Source{"create table t(a); insert into t values (randomblob(3000000))"};
    TfrmBackupDatabase Dialog{*Source.Get()};
};

TEST_F(BackupDialog, CopiesBesideAWriterOnce)
{
    TOtherProgram writer(Source.Path(), "pragma busy_timeout = 30000;");
    writer.Start(QString("insert into t values (1);\n").repeated(300));

    PressButton(Dialog, "Start");

    EXPECT_EQ(Status(), "Backup complete!");
    EXPECT_FALSE(CanStart());
    EXPECT_EQ(RunShell(Folder.Path("copy.db"), "pragma integrity_check; select max(length(a)) from t;"),
              QStringList({"ok", "3000000"}));
}

TEST_F(BackupDialog, AnotherNameLeadsToAnotherBackup)
{
    PressButton(Dialog, "Start");
    Dialog.findChild<QLineEdit*>()->setText("second.db");
    EXPECT_EQ(Status(), "");
    PressButton(Dialog, "Start");

    EXPECT_EQ(Status(), "Backup complete!");
    EXPECT_EQ(RunShell(Folder.Path("second.db"), "select count(*) from t;"), QStringList{"1"});
}

TEST_F(BackupDialog, ATypedNameGetsTheEndingThatOpenDatabaseLists)
{
    Dialog.OpenDialog().SetDefaultExt(".db3");
    for (const QString& typed : {QString("másolat"), Folder.Path("with folder"), QString("old.sqlite"),
                                 QString("27.12.2026"), QString("2026.12.27.")}) {
        Dialog.findChild<QLineEdit*>()->setText(typed);
        PressButton(Dialog, "Start");
        EXPECT_EQ(Status(), "Backup complete!");
    }
    EXPECT_THAT(FilesBelow(Folder.Path()), UnorderedElementsAre("másolat.db3", "with folder.db3", "old.sqlite",
                                                                "27.12.2026.db3", "2026.12.27.db3"));

    const THandledFailures failures;
    Dialog.findChild<QLineEdit*>()->setText(Folder.Path() + '/');
    PressButton(Dialog, "Start");
    EXPECT_EQ(failures.Messages().value(0), "File " + Folder.Path() + "/ already exists.");
}

TEST_F(BackupDialog, ACancelLeavesNoFile)
{
    const TOtherProgram lock(Source.Path(), "begin exclusive;");
    TDialogDriver user({Pressing("OK")});
    QTimer::singleShot(0, &Dialog, [this] { PressButton(Dialog, "Cancel"); });

    PressButton(Dialog, "Start");

    EXPECT_EQ(user.Texts().value(0).trimmed(), "Backup operation was canceled.");
    EXPECT_EQ(FilesBelow(Folder.Path()), QStringList());
    EXPECT_EQ(Status(), "");
    EXPECT_TRUE(CanStart());
}

TEST_F(BackupDialog, AFailureLeavesNoFileAndAnExistingOneAlone)
{
    const THandledFailures failures;
    {
        const TFullDisk disk(100'000);
        PressButton(Dialog, "Start");
    }
    EXPECT_TRUE(failures.Messages().value(0).startsWith("Could not write the backup"));
    EXPECT_EQ(FilesBelow(Folder.Path()), QStringList());
    EXPECT_EQ(Status(), "");

    const QString taken = Folder.Write("copy.db", "precious");
    PressButton(Dialog, "Start");
    EXPECT_EQ(failures.Messages().value(1), "File " + taken + " already exists.");
    EXPECT_EQ(Folder.Read("copy.db"), "precious");

    const QString journal = Source.Path() + "-journal";
    Dialog.findChild<QLineEdit*>()->setText(journal);
    PressButton(Dialog, "Start");
    EXPECT_EQ(failures.Messages().value(2), "File " + journal + " belongs to an open database.");
}

} // namespace
