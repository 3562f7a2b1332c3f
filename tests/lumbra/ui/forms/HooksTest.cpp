#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/forms/DragDrop.h"
#include "lumbra/ui/forms/WndProcHook.h"
#include "tests/support/Testing.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QTest>

namespace {

class WndProcHook : public testing::Test {
protected:
    /// A hook that, for each key press, notes its name with the edit's text and then acts.
    TControlHook Noting(
        const QString& name, std::function<void(bool&)> action = [](bool&) {})
    {
        return [this, name, action](QEvent& event, bool& handled) {
            if (event.type() != QEvent::KeyPress)
                return;
            Calls << name + Edit->text();
            action(handled);
        };
    }

    void Type(const QString& text)
    {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_A, {}, text);
        QApplication::sendEvent(Edit.get(), &press);
    }

    std::unique_ptr<TZentEdit> Edit = std::make_unique<TZentEdit>();
    QStringList Calls;
};

TEST_F(WndProcHook, RunsAroundTheControlUntilOneHasHandledTheEvent)
{
    bool swallow = false;
    const TControlHook first = Noting("first:", [&](bool& handled) { handled = swallow; });
    RegisterWndProcHook(Edit.get(), Noting("after:"), hoAfterMsg);
    RegisterWndProcHook(Edit.get(), first, hoBeforeMsg);
    RegisterWndProcHook(Edit.get(), Noting("second:"), hoBeforeMsg);

    Type("a");
    swallow = true;
    Type("b");
    EXPECT_EQ(Calls, (QStringList{"first:", "second:", "after:a", "first:a"}));

    EXPECT_TRUE(UnRegisterWndProcHook(Edit.get(), first, hoBeforeMsg));
    Type("c");
    EXPECT_EQ(Edit->text(), "ac");
}

TEST_F(WndProcHook, ChainMayChangeWhileItRuns)
{
    TControlHook once;
    once = Noting("once", [&](bool&) {
        UnRegisterWndProcHook(Edit.get(), once, hoBeforeMsg);
        RegisterWndProcHook(Edit.get(), Noting("added"), hoBeforeMsg);
    });
    RegisterWndProcHook(Edit.get(), once, hoBeforeMsg);
    RegisterWndProcHook(Edit.get(), Noting("next"), hoBeforeMsg);
    Type("");
    Type("");
    EXPECT_EQ(Calls, (QStringList{"once", "next", "added", "next", "added"}));
}

TEST_F(WndProcHook, HookMayFreeItsControl)
{
    RegisterWndProcHook(Edit.get(), Noting("frees", [&](bool&) { Edit.reset(); }), hoBeforeMsg);
    RegisterWndProcHook(Edit.get(), Noting("too late"), hoAfterMsg);
    Type("");
    EXPECT_EQ(Calls, QStringList{"frees"});
}

/// Drags with Shift held, as for attaching a database, and answers what the source would be told to do.
Qt::DropAction Drop(QWidget& receiver, const QMimeData& data)
{
    const auto offered = Qt::CopyAction | Qt::MoveAction;
    QDragEnterEvent enter({5, 5}, offered, &data, Qt::LeftButton, Qt::ShiftModifier);
    QApplication::sendEvent(&receiver, &enter);
    if (!enter.isAccepted())
        return Qt::IgnoreAction;
    QDropEvent drop({5, 5}, offered, &data, Qt::LeftButton, Qt::ShiftModifier);
    QApplication::sendEvent(&receiver, &drop);
    ProcessEvents();
    return drop.dropAction();
}

TEST(DragDrop, FilesReachTheHandlerAndNotTheEditor)
{
    const QStringList names{"/data/b ü.db", "/" + QString(400, u'x'), "/data/a#1.sql"};
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile(names[0]), QUrl::fromLocalFile(names[1]), QUrl::fromLocalFile(names[2])});
    TZentMemo memo;
    memo.show();
    TStringList copy;
    QList<QStringList> drops;
    TDragDrop dragDrop;
    dragDrop.TargetStrings = &copy;
    dragDrop.OnDrop = [&](QObject*, QPoint, const QStringList& dropped) { drops << dropped; };
    dragDrop.SetDropTarget(&memo);
    dragDrop.SetAcceptDrag(true);

    EXPECT_EQ(Drop(*memo.viewport(), files), Qt::CopyAction);
    QMimeData text;
    text.setText("select");
    Drop(*memo.viewport(), text);

    EXPECT_EQ(drops, QList<QStringList>{names});
    EXPECT_EQ(copy.Lines(), names);
    EXPECT_EQ(memo.GetText(), "select");
}

TEST(DragDrop, FollowsItsTarget)
{
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile("/a.db")});
    QWidget first;
    auto second = std::make_unique<QWidget>();
    TDragDrop dragDrop;
    dragDrop.SetAcceptDrag(true);
    dragDrop.SetDropTarget(&first);
    dragDrop.SetDropTarget(second.get());

    EXPECT_EQ(Drop(first, files), Qt::IgnoreAction);
    EXPECT_EQ(Drop(*second, files), Qt::CopyAction);
    second.reset();
    EXPECT_EQ(dragDrop.GetDropTarget(), nullptr);
}

} // namespace
