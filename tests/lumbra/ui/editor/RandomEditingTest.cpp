#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QScreen>

#include <random>

namespace {

/// Each seed gives other options, another text and other commands.
class RandomEditing : public TEditorTest, public testing::WithParamInterface<int> {
protected:
    RandomEditing()
    {
        TSynEditorOptions options = SqlOptions;
        for (const TSynEditorOption option : {eoScrollPastEol, eoTabsToSpaces, eoSmartTabs, eoSmartTabDelete,
                                              eoGroupUndo, eoShowSpecialChars, eoTrimTrailingSpaces})
            options.setFlag(option, Below(2));
        Editor.SetOptions(options | eoNoCaret);
        Editor.SetWordWrap(GetParam() % 2);
        Editor.SetActiveLineColor(Below(2) ? clYellow : clNone);
        Editor.SetGutter({.ShowLineNumbers = true, .DigitCount = 1});
        Editor.SetSearchEngine(&FEngine);
        Editor.SetMaxUndo(1'000'000);
        Editor.resize(220, 150);
        Editor.SetText(SomeText(80));
    }

    int Below(int limit) { return int(FRandom() % limit); }

    QString SomeText(int pieces)
    {
        static const QStringList all = {"\t", " ", "   ", "\n", "\r\n", "\r", "\n",      "select", "a", "größe",
                                        "表", "😀", "'",   "/*", "*/",   "(",  "e\u0301", ")",      ",", "1"};
        QString text;
        while (pieces-- > 0)
            text += all[Below(int(all.size()))];
        return text;
    }

    TSynEditorCommand Between(TSynEditorCommand first, TSynEditorCommand last)
    {
        return TSynEditorCommand(first + Below(last - first + 1));
    }

    void DoSomething()
    {
        const TBufferCoord place{Below(20), Below(Editor.GetLines().Count() + 2)};
        switch (Below(16)) {
        case 0: return Editor.CommandProcessor({Between(ecLeft, ecGotoXY), {}, place});
        case 1:
        case 2: return Editor.CommandProcessor({Between(ecSelLeft, ecSelLineEnd)});
        case 3: return Editor.SetCaretAndSelection(place, {Below(20), place.Line + Below(7) - 3}, place);
        case 4: return Do({Between(ecNormalSelect, ecLineSelect)});
        case 5: return Type(QString("a '\t")[Below(4)]);
        case 6: return Editor.CommandProcessor({ecImeStr, {}, SomeText(3)});
        case 7: return Do({Between(ecDeleteLastChar, ecDeleteLine)});
        case 8: return Do({Between(ecLineBreak, ecInsertLine)});
        case 9: return Do({ecCopy, Between(ecUndo, ecPaste)});
        case 10: return Do({ecPaste});
        case 11: return Do({Between(ecBlockIndent, ecShiftTab)});
        case 12: return Do({Between(ecUpperCase, ecToggleCaseBlock)});
        case 13:
            return Editor.DragDrop(Editor, {Below(220), Below(150)}, Below(2) ? Qt::ControlModifier : Qt::NoModifier);
        case 14:
            Editor.SearchReplace(SomeText(1), SomeText(Below(2)),
                                 TSynSearchOptions::fromInt(Below(ssoReplace)) | ssoReplaceAll);
            return;
        default: return Do({Below(2) ? ecToggleMode : Between(ecScrollUp, ecScrollRight), ecSetMarker1});
        }
    }

    /// What was kept up to date edit by edit equals what a fresh look at the text gives.
    void CheckLayout()
    {
        TEditorLayout fresh(Editor.GetLines(), Editor.GetMetrics());
        fresh.SetTabWidth(Editor.GetTabWidth());
        fresh.SetWrapWidth(Editor.GetLayout().GetWrapWidth());
        const TBufferCoord end = Editor.GetLines().End();
        ASSERT_EQ(Editor.BufferToDisplayPos(end), fresh.BufferToDisplayPos(end));
        ASSERT_EQ(Editor.GetDisplayLineCount(), fresh.RowCount());
        ASSERT_EQ(Editor.GetLayout().LongestLine(), fresh.LongestLine());
        ASSERT_EQ(Editor.RowColToCharIndex(end), Editor.GetText().size());
        ASSERT_EQ(Editor.GetText(), FragmentText(Editor.GetLines().Copy({1, 1}, end)));
        ASSERT_TRUE(Editor.GetText().isValidUtf16());
    }

private:
    std::mt19937 FRandom{unsigned(GetParam())};
    TSynEditSearch FEngine;
};

TEST_P(RandomEditing, IsUndoneAndRedoneToTheByte)
{
    const QString first = Editor.GetText();
    QString told = first;
    Editor.OnChange = [&](QObject*) { told = Editor.GetText(); };
    for (int step = 0; step < 1000; ++step) {
        DoSomething();
        ASSERT_EQ(told, Editor.GetText()) << step;
        ASSERT_NO_FATAL_FAILURE(CheckLayout()) << step;
    }
    while (Editor.CanRedo())
        Editor.Redo();
    const QString last = Editor.GetText();

    while (Editor.CanUndo())
        Editor.Undo();
    EXPECT_EQ(Editor.GetText(), first);
    EXPECT_FALSE(Editor.GetModified());
    while (Editor.CanRedo())
        Editor.Redo();
    EXPECT_EQ(Editor.GetText(), last);
}

TEST_P(RandomEditing, LeavesNothingStaleOnTheScreen)
{
    const auto shown = [&] {
        ProcessEvents();
        const QRect area = Editor.viewport()->geometry();
        return Editor.screen()->grabWindow(Editor.winId()).toImage().copy(area);
    };
    for (int step = 0; step < 100; ++step) {
        DoSomething();
        const QImage patched = shown();
        ASSERT_FALSE(patched.isNull());
        Editor.SetHighlighter(&Highlighter);
        ASSERT_TRUE(patched == shown()) << step;
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomEditing, testing::Range(1, 9));

} // namespace
