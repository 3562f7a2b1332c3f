#include "lumbra/ui/editor/SynMemo.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/files/CharsetDetector.h"
#include "lumbra/core/files/FileTools.h"
#include "lumbra/ui/editor/ReportLink.h"
#include "lumbra/ui/settings/HighlighterList.h"
#include "platform/ui/LookAndFeel.h"
#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QTest>

namespace {

TEST(SynMemo, FollowsTheLookAndFeelWithItsHighlighter)
{
    AddDefaultHighlighters(GlobalHighlighters());
    TLookAndFeel looks;
    looks.SetName("Light");
    QWidget window;
    TZentSynMemo memo(&window);
    TZentSynSQLiteSyn highlighter;
    memo.SetHighlighter(&highlighter);
    memo.ApplyTheme();
    EXPECT_EQ(highlighter.GetKeyAttri()->GetForeground(), clNavy);
    EXPECT_EQ(memo.GetGutter().FontColor, RGB(63, 63, 63));

    looks.SetName("Dark");
    ProcessEvents();
    EXPECT_TRUE(IsDarkColor(memo.GetColor()));
    EXPECT_EQ(highlighter.GetKeyAttri()->GetForeground(), clAqua);
    EXPECT_EQ(highlighter.GetKeyAttri()->GetBackground(), memo.GetColor());
    EXPECT_EQ(memo.GetGutter().FontColor, clSilver);
    looks.SetName("Light");
}

TEST(SynMemo, TakesItsOptionsWithAParentAndTheFocusWithARightClick)
{
    QWidget window;
    TZentSynMemo other(&window);
    TZentSynMemo memo;
    memo.SetSmartTabs(false);
    memo.setParent(&window);
    EXPECT_EQ(memo.GetOptions().toInt(), 57150967U);
    EXPECT_TRUE(memo.GetWantTabs());

    other.setFocus();
    QTest::mousePress(memo.viewport(), Qt::RightButton);
    EXPECT_EQ(window.focusWidget(), &memo);
}

TEST(SynMemo, IsBoundByName)
{
    TZentSynMemo source;
    TZentSynMemo target;
    PropertyBinding().Add(&source, "Text", &target, "Text", "OnChange");
    source.SetSelText("a\r\nb\n");
    EXPECT_EQ(target.GetText(), "a\r\nb\n");

    TFont font;
    font.SetSize(30);
    const int heightBefore = target.GetLineHeight();
    TClass::Of<TZentSynMemo>().GetProperty("Font").SetObject(&target, &font);
    EXPECT_GT(target.GetLineHeight(), 2 * heightBefore);
}

TEST(SynMemo, AScriptIsSavedAsItWasLoaded)
{
    const QString script = "-- Größe\r\nINSERT INTO t VALUES ('a\nb');\r\tSELECT 1; \n\n";
    const TTempFolder folder;
    TZentSynMemo memo;
    for (const TEncoding& encoding : {TEncoding::UTF8(), TEncoding::UTF8().WithoutMark(), TEncoding::UTF16BE(),
                                      TEncoding::UTF16LE().WithoutMark(), TEncoding::Windows1252()}) {
        const QByteArray bytes = encoding.GetPreamble() + encoding.GetBytes(script);
        const QString file = folder.Write("script.sql", bytes);
        const TLoadedText loaded = LoadTextFromFile(file, TEncodingDetectorChsdet().GetFileEncoding(file));
        memo.SetText(loaded.Text);
        memo.ClearAll();
        memo.Undo();
        SaveTextToFile(memo.GetText(), file, loaded.Encoding);
        EXPECT_EQ(folder.Read("script.sql"), bytes) << encoding.GetName().constData();
    }
}

TEST(ReportLink, OffersTheLinesAsLongAsTheEditorLives)
{
    auto editor = std::make_unique<TSynEdit>();
    editor->SetText("a\r\n\nb\n");
    const TdxSynEditReportLink link(editor.get());
    EXPECT_EQ(link.GetStrings(), QStringList({"a", "", "b"}));
    editor.reset();
    EXPECT_TRUE(link.GetStrings().isEmpty());
}

} // namespace
