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

} // namespace
