#include "tests/lumbra/ui/editor/EditorFixture.h"

#include "lumbra/ui/editor/text/Errors.h"

namespace {

constexpr TSynSearchOptions Everywhere = ssoReplaceAll | ssoEntireScope;

class SearchReplace : public TEditorTest {
protected:
    struct TCase {
        const char* Before;
        const char* Search;
        const char* Replace;
        TSynSearchOptions Options;
        int Count;
        const char* After;
        TSynSelectionMode Mode = smNormal;
    };

    void Check(TSynEditSearchCustom& engine, std::initializer_list<TCase> cases)
    {
        Editor.SetSearchEngine(&engine);
        for (const TCase& row : cases) {
            Load(row.Before, row.Mode);
            EXPECT_EQ(Editor.SearchReplace(row.Search, row.Replace, row.Options), row.Count) << row.Before;
            EXPECT_EQ(State(), row.After) << row.Before;
        }
    }

    TSynEditSearch Plain;
    TSynEditRegexSearch Regex;
};

TEST_F(SearchReplace, PlainText)
{
    Check(Plain, {
                     {"ab a¦b\nAB", "ab", "", {}, 1, "ab ab\n^AB¦"},
                     {"ab a¦b\nAB", "ab", "", ssoMatchCase, 0, "ab a¦b\nAB"},
                     {"ab ab a¦b", "ab", "", ssoBackwards, 1, "ab ¦ab^ ab"},
                     {"Üb¦", "üB", "", ssoEntireScope, 1, "^Üb¦"},
                     {"¦für_r fürr r", "r", "", ssoWholeWord, 1, "für_r fürr ^r¦"},
                     {"¦a a", "a", "$1", ssoReplace, 1, "$1¦ a"},
                     {"a a\na¦", "a", "aa", Everywhere, 3, "aa aa\naa¦"},
                     {"a a\na¦", "a", "1\n2", Everywhere | ssoBackwards, 3, "¦1\n2 1\n2\n1\n2"},
                     {"a ^a\na¦ a", "a", "bb", Everywhere | ssoSelectedOnly, 2, "a bb\nbb¦ a"},
                     {"a^aa\naa¦a", "a", "b", Everywhere | ssoSelectedOnly, 2, "aba\nab¦a", smColumn},
                     {"a¦", "", "b", Everywhere, 0, "a¦"},
                 });
}

TEST_F(SearchReplace, RegularExpressions)
{
    Check(Regex, {
                     {"¦a=1, b=2", R"((\w)=(\d))", "$2$$$1", Everywhere, 2, "1$a, 2$b¦"},
                     {"¦ab cb", "(?<=c)b", "[$&]", Everywhere, 1, "ab c[b]¦"},
                     {"¦abxx", "x*", "", {}, 1, "ab^xx¦"},
                     {"¦a\n\n😀", "(?<!.)", "-- ", Everywhere, 3, "-- a\n-- \n-- ¦😀"},
                     {"¦für r", R"(\br)", "", {}, 1, "für ^r¦"},
                     {"¦ab", "a|ab", "", ssoWholeWord, 1, "^ab¦"},
                 });
}

TEST_F(SearchReplace, ABrokenExpressionIsReportedAndChangesNothing)
{
    EXPECT_RAISES(Editor.SearchReplace("a", "", {}), ESynEditError, "No search engine has been assigned");
    Editor.SetSearchEngine(&Regex);
    const QString text = "a\n" + QString(60, u'a') + "!";
    Editor.SetText(text);
    EXPECT_THAT(RaisedMessage([&] { Editor.SearchReplace("a)(b", "", ssoWholeWord); }).toStdString(),
                testing::StartsWith("Invalid regular expression \"a)(b\": "));
    EXPECT_RAISES(Editor.SearchReplace("(a+)+$", "x", Everywhere), ESynEditError,
                  "The regular expression \"(a+)+$\" could not be evaluated");
    EXPECT_EQ(Editor.GetText(), text);
}

TEST_F(SearchReplace, EachAnswerToThePromptIsObeyed)
{
    Editor.SetSearchEngine(&Plain);
    Load("¦a A a A\na");
    std::vector<TSynReplaceAction> answers = {raReplaceAll, raSkip, raReplace};
    QStringList questions;
    Editor.OnReplaceText = [&](QObject*, const TReplaceQuestion& question, TSynReplaceAction& action) {
        questions << question.Found + " in " + State();
        action = answers.back();
        answers.pop_back();
    };
    EXPECT_EQ(Editor.SearchReplace("a", "1\n22", Everywhere | ssoPrompt), 4);
    EXPECT_EQ(questions, QStringList({"a in ^a¦ A a A\na", "A in 1\n22 ^A¦ a A\na", "a in 1\n22 A ^a¦ A\na"}));
    EXPECT_EQ(Editor.GetText(), "1\n22 A 1\n22 1\n22\n1\n22");
    Editor.Undo();
    EXPECT_EQ(Editor.GetText(), "1\n22 A a A\na");
}

} // namespace
