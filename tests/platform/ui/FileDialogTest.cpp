#include "platform/ui/FileDialog.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>

namespace {

TEST(FileDialog, TheFieldKeepsTheKeyboardWhileSuggestionsAreOpen)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkdir("Copias"));
    TFileDialog dialog("Open", folder.path());
    ShowActive(dialog);
    const auto* files = dialog.findChild<QAbstractItemView*>("treeView");
    ASSERT_TRUE(QTest::qWaitFor([&] { return files->model()->rowCount(files->rootIndex()) == 1; }));
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    name->setFocus();
    const QWidget* suggestions = name->completer()->popup();
    // The desktop gives the keyboard to real popups, which take no accents.
    EXPECT_EQ(suggestions->windowType(), Qt::ToolTip);

    const auto type = [&](const QString& text) {
        QTest::keyClicks(name, text);
        return QTest::qWaitFor([&] { return suggestions->isVisible(); });
    };
    ASSERT_TRUE(type("C"));
    QTest::keyClick(name, Qt::Key_Escape);
    EXPECT_FALSE(suggestions->isVisible());
    EXPECT_TRUE(dialog.isVisible());
    ASSERT_TRUE(type("o"));
    QTest::keyClick(name, Qt::Key_Down);
    EXPECT_EQ(name->text(), "Copias");
    dialog.findChild<QWidget*>("treeView")->setFocus();
    EXPECT_FALSE(suggestions->isVisible());
}

TEST(FileDialog, BeginsWhereTheLastOneEndedAndRemembersThoseBefore)
{
    const QTemporaryDir first;
    const QTemporaryDir last;
    for (const QTemporaryDir* folder : {&first, &last})
        TFileDialog("Open", folder->path());
    const TFileDialog dialog("Open", "/no/such/folder");
    EXPECT_EQ(dialog.directory().path(), last.path());
    EXPECT_TRUE(dialog.history().contains(first.path()));
}

TEST(FileDialog, OffersAFolderForAsLongAsItIsMounted)
{
    const QString folder = qEnvironmentVariable("XDG_RUNTIME_DIR") + "/gvfs/smb-share:server=nas,share=copies";
    // Some systems write it like this.
    qputenv("XDG_RUNTIME_DIR", qgetenv("XDG_RUNTIME_DIR") + '/');
    const auto isOffered = [&] { return TFileDialog("Save").sidebarUrls().contains(QUrl::fromLocalFile(folder)); };
    ASSERT_TRUE(QDir().mkpath(folder));
    EXPECT_TRUE(isOffered());
    EXPECT_TRUE(isOffered());
    ASSERT_TRUE(QDir().rmdir(folder));
    EXPECT_FALSE(isOffered());
}

} // namespace
