#include "platform/ui/FileDialog.h"
#include "tests/support/Testing.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QCoreApplication>
#include <QInputMethodEvent>
#include <QLineEdit>

namespace {

TEST(FileDialog, AccentsArriveWhileTheSuggestionsAreOpen)
{
    TFileDialog dialog("Open");
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    name->setText("C");
    // An open list has the keyboard, and an input method that isn't wanted there stays silent.
    QWidget* suggestions = name->completer()->popup();
    QInputMethodQueryEvent query(Qt::ImEnabled | Qt::ImSurroundingText);
    QCoreApplication::sendEvent(suggestions, &query);
    EXPECT_TRUE(query.value(Qt::ImEnabled).toBool());
    EXPECT_EQ(query.value(Qt::ImSurroundingText), "C");
    QInputMethodEvent composed;
    composed.setCommitString("ó");
    QCoreApplication::sendEvent(suggestions, &composed);
    EXPECT_EQ(name->text(), "Có");
}

} // namespace
