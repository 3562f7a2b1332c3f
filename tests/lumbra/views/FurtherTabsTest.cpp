// The tabs that open on demand.

#include "tests/support/program/TestProgram.h"

#include "lumbra/shell/tabs/SchemaViewModel.h"
#include "lumbra/shell/tabs/TabKinds.h"
#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"
#include "lumbra/views/extensions/ExtensionsView.h"
#include "lumbra/views/text/TextViews.h"

#include <QTest>

TEST(FurtherTabs, TheBindingsOfEveryKindOfTabResolve)
{
    const TTestProgram program;
    EXPECT_TRUE(program.Tabs<TLumbraSchemaViewModel>().isEmpty());
    for (const TTabKind& kind : TabKinds()) {
        program.Trigger(kind.ActionName);
        EXPECT_EQ(ClassOf(program.Main().GetSelectedViewModel()), kind.Class) << kind.ActionName;
    }
}

TEST(FurtherTabs, TheSchemaFollowsANewTable)
{
    const TTestProgram program;
    program.OpenNew("create table first(a)");
    program.Trigger("acViewSchemaTab");
    const auto& view = program.ViewOf<TLumbraSchemaView>(*program.Tabs<TLumbraSchemaViewModel>().first());
    EXPECT_TRUE(view.GetText().contains("first"));
    program.RunSQL("create table second(b)");
    EXPECT_TRUE(WaitUntil([&] { return view.GetText().contains("second"); }));
    program.Trigger("acFileClose");
    EXPECT_TRUE(WaitUntil([&] { return view.GetText().isEmpty(); }));
}

TEST(FurtherTabs, AnExtensionIsListedWithItsFunctionAndUnloaded)
{
    TTestProgram program;
    const auto show = [&]() -> TLumbraExtensionsView& {
        program.Trigger("acViewExtensionsTab");
        return program.ViewOf<TLumbraExtensionsView>(*program.Tabs<TLumbraExtensionsViewModel>().first());
    };
    program.OpenNew("create table t(a)");
    program.Main().CurrentDatabase()->LoadExtension(SampleExtensionPath(), "sample_init");
    EXPECT_FALSE(program.Action("acUnloadExtension").isEnabled());
    EXPECT_EQ(show().GetFunctionsDataSource()->GetDataSet()->FieldByName("Name").GetAsString(), "answer");

    program.Trigger("acUnloadExtension");
    EXPECT_TRUE(WaitUntil([&] { return show().GetExtensionsDataSource()->GetDataSet()->IsEmpty(); }));
    EXPECT_THROW(program.Main().CurrentDatabase()->Execute("select answer()"), Exception);

    QSplitter* splitter = show().findChild<QSplitter*>();
    QTest::mousePress(splitter->handle(1), Qt::LeftButton, {}, {20, 1});
    QTest::mouseMove(splitter->handle(1), {20, -30});
    QTest::mouseRelease(splitter->handle(1), Qt::LeftButton);
    const int height = splitter->sizes().first();
    program.Restart();
    EXPECT_EQ(show().findChild<QSplitter*>()->sizes().first(), height);
}
