#include "platform/parsing/Grammar.h"

#include "tests/support/Testing.h"

namespace {

enum { Digit = 1, Open, Close, Comma, Question, Unknown, InvalidItem, ZeroItem };

class TListScanner final : public TCocoRScanner {
public:
    TSymbol Scan(QStringView source, qsizetype from) const override
    {
        while (from < source.size() && source[from].isSpace())
            ++from;
        if (from == source.size())
            return {EndOfText, from, 0};
        if (source[from].isDigit())
            return {Digit, from, 1};
        const qsizetype sign = QStringView(u"(),?").indexOf(source[from]);
        return {sign < 0 ? Unknown : Open + static_cast<int>(sign), from, 1};
    }
};

const TListScanner Scanner;

/// list = item {"," item}; item = digit | "(" list ")" | "?", which peeks at the next token. Zero is no item.
class TListGrammar final : public TCocoRGrammar {
public:
    explicit TListGrammar(const QString& source) : TCocoRGrammar(Scanner, 3)
    {
        SetSource(source);
        Execute();
    }

    QString Errors() const
    {
        QStringList errors;
        for (const TCocoError& error : GetErrorList())
            errors += QString("%1@%2:%3").arg(error.ErrorCode).arg(error.Line).arg(error.Col);
        return errors.join(' ');
    }

private:
    void Parse() override
    {
        List();
        Expect(EndOfText);
    }

    void List()
    {
        const TNesting nesting(*this);
        do
            Item();
        while (Accept(Comma));
    }

    void Item()
    {
        if (Accept(Open)) {
            List();
            Expect(Close);
        } else if (At(Question)) {
            Peek();
            SynError(InvalidItem);
            Get();
        } else if (!Accept(Digit)) {
            SynError(InvalidItem);
        } else if (LexString() == u"0") {
            SemError(ZeroItem, "zero");
        }
    }
};

TEST(Grammar, RecordsErrorsWhereTheyAreAndDropsTheirEchoes)
{
    const std::pair<const char*, const char*> cases[] = {
        {"1, (2, (3))", ""},
        {"", "7@1:1"},
        {"1 2", "0@1:3"},
        {"(1", "3@1:3"},
        {"1,\r\n2,\n3,\r  x", "7@4:3"},
        {",,1", "7@1:1"},                // one token since the first error: an echo
        {",1,,1", "7@1:1 7@1:4"},        // three tokens since
        {",?", "7@1:1 7@1:2"},           // one token and a peek
        {",0,\n0", "7@1:1 8@1:2 8@2:1"}, // semantic errors know no distance
        {"(((1)))", "-1@1:4"},
    };
    for (const auto& [source, errors] : cases) {
        const TListGrammar grammar(source);
        EXPECT_EQ(grammar.Errors(), errors) << source;
        EXPECT_EQ(grammar.GetSuccessful(), *errors == '\0') << source;
    }
}

TEST(Grammar, StartsAfreshAfterAnAbandonedParse)
{
    TListGrammar grammar("\n\n" + QString(1'000'000, '('));
    EXPECT_EQ(grammar.GetErrorList().at(0).Message, "nested too deeply");
    EXPECT_EQ(grammar.GetSymbols().size(), 1'000'000u);
    grammar.Execute();
    EXPECT_EQ(grammar.Errors(), "-1@3:4");

    grammar.SetSource("((1))");
    grammar.Execute();
    EXPECT_EQ(grammar.GetListing(), "");
}

TEST(ErrorListing, PutsACaretUnderEachError)
{
    EXPECT_EQ(TListGrammar("1,\r\n\t 0,\n").GetListing(), "    1  1,\r\n"
                                                          "    2  \t 0,\r\n"
                                                          "*****  \t ^ Error: 8 (zero)\r\n"
                                                          "*****  ^ Error: 7\r\n"
                                                          "\r\n"
                                                          "    2 errors\r\n");
    EXPECT_EQ(TListGrammar("1 2").GetListing(), "    1  1 2\r\n*****    ^ Error: 0\r\n\r\n    1 error");
}

TEST(ErrorListing, StaysInProportionToALongLineFullOfErrors)
{
    const QString source = QString("0,").repeated(20'000) + "1";
    EXPECT_LT(TListGrammar(source).GetListing().size(), 2 * source.size());
}

TEST(ErrorListing, ShortFormEndsAtTheFirstError)
{
    const QString listing = TListGrammar(QString("1,\n").repeated(18) + "0,\n0").GetListing();
    const QStringList lines = ShortenErrorListing(listing).split("\r\n");
    ASSERT_EQ(lines.size(), 16);
    EXPECT_EQ(lines[0], "    6  1,");
    EXPECT_EQ(lines[14], "*****  ^ Error: 8 (zero)");
    EXPECT_EQ(lines[15], "");
    EXPECT_EQ(ShortenErrorListing(u"    1  1\r\n"), "");
}

} // namespace
