// Whichever way a text comes in, a column receives what was meant, in its own form, or the text is refused.

#include "lumbra/dataio/rows/SetCells.h"
#include "lumbra/ui/grid/clipboard/RowClipboard.h"
#include "lumbra/views/records/DBEditors.h"
#include "tests/lumbra/dataio/TransferFixture.h"
#include "tests/lumbra/ui/grid/GridFixture.h"

#include <QClipboard>
#include <QLocale>
#include <QRegularExpression>

namespace {

/// A text, and what it is stored as in each column; "-" where it has no meaning. Columns for texts hold it as it is.
struct TEntry {
    QString Text, Integer, Real, Boolean, DateTime, Date, Time;
};

const TEntry Entries[] = {
    // text, integer, real, boolean, datetime, date, time
    {"0", "0", "0.0", "0", "-", "-", "-"},
    {"1", "1", "1.0", "1", "-", "-", "-"},
    {"-1", "-1", "-1.0", "1", "-", "-", "-"},
    {" 12 ", "12", "12.0", "12", "-", "-", "-"},
    {"+7", "7", "7.0", "7", "-", "-", "-"},
    {"007", "7", "7.0", "7", "-", "-", "-"},
    {"1.10", "1.1", "1.1", "1.1", "-", "-", "-"},
    {"-0.25", "-0.25", "-0.25", "-0.25", "-", "-", "-"},
    {"1e3", "1000", "1000.0", "1000", "-", "-", "-"},
    {"1,250.75", "1250.75", "1250.75", "1250.75", "-", "-", "-"},
    {"8,336,817", "8336817", "8336817.0", "8336817", "-", "-", "-"},
    {"211,569", "211569", "211569.0", "211569", "-", "-", "-"},
    {"123456789012345", "123456789012345", "123456789012345.0", "123456789012345", "-", "-", "-"},
    {"10000000000000000000", "-", "1.0e+19", "1.0e+19", "-", "-", "-"},
    {"15", "15", "15.0", "15", "-", "-", "-"},
    {"2026", "2026", "2026.0", "2026", "-", "-", "-"},
    {"1700000000", "1700000000", "1700000000.0", "1700000000", "-", "-", "-"},
    {"20210315", "20210315", "20210315.0", "20210315", "'2021-03-15 00:00:00.000'", "'2021-03-15'", "-"},
    {"20211315", "20211315", "20211315.0", "20211315", "-", "-", "-"},
    {"2459000.75", "2459000.75", "2459000.75", "2459000.75", "'2020-05-31 06:00:00.000'", "'2020-05-31'",
     "'06:00:00.000'"},
    {"2021-03-15", "-", "-", "-", "'2021-03-15'", "'2021-03-15'", "-"},
    {"2021-03-15 00:00", "-", "-", "-", "'2021-03-15 00:00'", "'2021-03-15'", "'2021-03-15 00:00'"},
    {"2021-03-15 10:30", "-", "-", "-", "'2021-03-15 10:30'", "'2021-03-15 10:30'", "'2021-03-15 10:30'"},
    {"2021-03-15 9:05", "-", "-", "-", "'2021-03-15 09:05'", "'2021-03-15 09:05'", "'2021-03-15 09:05'"},
    {"2021-03-15 10:30:15.123456", "-", "-", "-", "'2021-03-15 10:30:15.123456'", "'2021-03-15 10:30:15.123456'",
     "'2021-03-15 10:30:15.123456'"},
    {"2021-03-155", "-", "-", "-", "-", "-", "-"},
    {"2021-02-30", "-", "-", "-", "-", "-", "-"},
    {"10:30", "-", "-", "-", "-", "-", "'10:30'"},
    {"9:00", "-", "-", "-", "-", "-", "'09:00'"},
    {"10:30:15.5", "-", "-", "-", "-", "-", "'10:30:15.5'"},
    {"10:30:15,5", "-", "-", "-", "-", "-", "'10:30:15.500'"},
    {"TRUE", "1", "1.0", "1", "-", "-", "-"},
    {"false", "0", "0.0", "0", "-", "-", "-"},
    {"yes", "-", "-", "1", "-", "-", "-"},
    {"abc", "-", "-", "-", "-", "-", "-"},
    {"it's", "-", "-", "-", "-", "-", "-"},
    {"+49 30 1234", "-", "-", "-", "-", "-", "-"},
    {"1.2.2021", "-", "-", "-", "-", "-", "-"},
    {"x'4142'", "X'4142'", "X'4142'", "X'4142'", "X'4142'", "X'4142'", "X'4142'"},
};

/// One row in a grid, and a user who enters a text into one of its columns. Each way raises what was refused.
class TUser {
public:
    using TWay = void (TUser::*)(const QString& text);

    explicit TUser(const QString& column) : FColumn(column)
    {
        Grid.OnMapFields = [this](QObject*, TDataSet*, TDataSet*, QStringList& source, QStringList& dest,
                                  const QString&) {
            source = {"value"};
            dest = {FColumn};
        };
    }

    /// What the column holds afterwards; "-" after a refusal.
    QString Enter(TWay way, const QString& text)
    {
        Database->Execute("delete from t; insert into t(id) values (1)");
        Table.Refresh();
        try {
            (this->*way)(text);
        } catch (const Exception&) {
            Table.Cancel();
            return "-";
        }
        return Database.Rows(Format("select quote(%s) from t order by id desc limit 1", FColumn)).value(0);
    }

    void TypeIntoTheCell(const QString& text)
    {
        EditCell([&] {
            Grid.Press(Qt::Key_F2);
            Grid.Type(text);
        });
    }

    void PasteIntoTheCell(const QString& text)
    {
        QGuiApplication::clipboard()->setText(text);
        EditCell([&] { Grid.PasteData({}, TFieldMapping::Ask); });
    }
    void TypeIntoTheRecordEditor(const QString& text)
    {
        TZentDBTextEdit editor(nullptr);
        editor.Bind(Grid.Source, FColumn);
        ShowActive(editor);
        QTest::keyClicks(editor.focusWidget(), text);
        Table.CheckBrowseMode();
    }

    void Paste(const QString& text)
    {
        QGuiApplication::clipboard()->setText("id\tvalue\nx\t" + text + '\n');
        Grid.PasteData({}, TFieldMapping::Ask);
    }

    void CopyFromATextColumn(const QString& text)
    {
        TTestDatabase other("create table s(value text)");
        other->Execute("insert into s values (?)", {text});
        TOpenTable source(other, "s");
        CopyDataSetToClipboard(source, {}, {});
        Grid.PasteData({}, TFieldMapping::Ask);
    }

    void SetCells(const QString& text)
    {
        GoToColumn();
        Grid.SelectRows({0});
        SetSelectedCellsValue(Grid, text);
    }

    TTestDatabase Database{"create table t(id integer primary key, plain, text text, integer integer, real real, "
                           "boolean boolean, datetime datetime, date date, time time, phone phone)"};
    TOpenTable Table{Database, "t"};
    TShownGrid Grid{Table};

private:
    void EditCell(const std::function<void()>& enter)
    {
        GoToColumn();
        const THandledFailures failures;
        enter();
        Grid.Press(Qt::Key_Tab);
        if (const QStringList messages = failures.Messages(); !messages.isEmpty()) {
            Grid.Press(Qt::Key_Escape);
            throw Exception(messages.first());
        }
        Table.CheckBrowseMode();
    }

    void GoToColumn()
    {
        // On a busy machine a refresh lets events in, and the grid has its columns again only after the next ones.
        ProcessEvents();
        const auto isColumn = [this](const TGridColumn& column) { return column.Field->GetFieldName() == FColumn; };
        Grid.View.SetCurrentColumn(std::ranges::find_if(Grid.GetColumns(), isColumn)->Index);
    }

    QString FColumn;
};

} // namespace

TEST(EnteredValues, AreTheSameWhicheverWayTheyComeIn)
{
    const std::pair<const char*, TUser::TWay> ways[] = {{"cell", &TUser::TypeIntoTheCell},
                                                        {"record editor", &TUser::TypeIntoTheRecordEditor},
                                                        {"copy", &TUser::CopyFromATextColumn},
                                                        {"set cells", &TUser::SetCells}};
    const std::pair<const char*, QString TEntry::*> columns[] = {{"plain", nullptr},
                                                                 {"text", nullptr},
                                                                 {"integer", &TEntry::Integer},
                                                                 {"real", &TEntry::Real},
                                                                 {"boolean", &TEntry::Boolean},
                                                                 {"datetime", &TEntry::DateTime},
                                                                 {"date", &TEntry::Date},
                                                                 {"time", &TEntry::Time}};
    for (const auto& [column, stored] : columns) {
        TUser user(column);
        for (const TEntry& entry : Entries) {
            const QString expected = stored ? entry.*stored : QuotedStr(entry.Text);
            EXPECT_EQ(user.Enter(&TUser::Paste, entry.Text), expected) << column << ": " << entry.Text;
            for (const auto& [name, way] : ways) {
                const bool isLiteral = way == &TUser::SetCells && entry.Text.startsWith("x'");
                EXPECT_THAT(user.Enter(way, entry.Text), testing::AnyOf(isLiteral ? "X'4142'" : expected, "-"))
                    << name << ", " << column << ": " << entry.Text;
            }
        }
    }
}

TEST(EnteredValues, AreRefusedWhereTheColumnHoldsFewerDigits)
{
    // SQLite makes numbers in a column of any type that it doesn't know.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"real", "6222021202011223344", "-"},
        {"phone", "-33001616781050001234", "-"},
        {"phone", "6222021202011223344", "6222021202011223344"},
        {"integer", "6222021202011223344", "6222021202011223344"},
        {"integer", "0601234567", "601234567"},
        {"plain", "33001616781050001234", "'33001616781050001234'"},
        {"text", "33001616781050001234", "'33001616781050001234'"},
    };
    for (const auto& [column, text, stored] : cases) {
        TUser user(column);
        for (const TUser::TWay way : {&TUser::TypeIntoTheCell, &TUser::TypeIntoTheRecordEditor, &TUser::SetCells,
                                      &TUser::Paste, &TUser::CopyFromATextColumn})
            EXPECT_EQ(user.Enter(way, text), stored) << column << ": " << text;
    }
}

TEST(EnteredValues, HaveTheSignsOfTheUsersLanguage)
{
    QLocale::setDefault(QLocale(QLocale::German));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    // What a text column holds is a number for SQLite, too, if it has a ".".
    const std::tuple<const char*, const char*, const char*> numbers[] = {{"1.500", "1500.0", "1.5"},
                                                                         {"1,5", "1.5", "1.5"},
                                                                         {"1.5", "1.5", "1.5"},
                                                                         {"0.125", "0.125", "0.125"},
                                                                         {"1.250,75", "1250.75", "1250.75"}};
    TUser user("real");
    for (const auto& [text, stored, copied] : numbers) {
        for (const TUser::TWay way : {&TUser::Paste, &TUser::TypeIntoTheCell, &TUser::SetCells})
            EXPECT_EQ(user.Enter(way, text), stored) << text;
        EXPECT_EQ(user.Enter(&TUser::CopyFromATextColumn, text), copied) << text;
    }
    EXPECT_EQ(TUser("boolean").Enter(&TUser::TypeIntoTheCell, "12.05"), "12.05");
}

TEST(EnteredValues, MayHaveTheSignOfTheUsersCurrencyOnly)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    const std::tuple<const char*, const char*, const char*> amounts[] = {
        {"de_DE", "1.250,75 €", "1250.75"},  {"de_DE", "-12,50 €", "-12.5"},
        {"fr_FR", "1 250,75 €", "1250.75"},  {"pl_PL", "1 250,75 zł", "1250.75"},
        {"pt_BR", "R$ 1.250,75", "1250.75"}, {"en_US", "$1,250.75", "1250.75"},
        {"fr_LU", "1 250,75 €", "1250.75"},  {"en_US", "$1 250.75", "1250.75"},
        {"es_VE", "Bs.S.403,83", "403.83"},  {"en_PK", "Rs. 1,250.75", "1250.75"},
        {"en_PK", "Rs.500", "500.0"},        {"en_US", "$.50", "0.5"},
        {"pl_PL", "12,50 €", "-"},           {"en_US", "5 €", "-"}};
    TUser user("real");
    for (const auto& [locale, text, stored] : amounts) {
        QLocale::setDefault(QLocale(locale));
        for (const TUser::TWay way : {&TUser::Paste, &TUser::PasteIntoTheCell, &TUser::SetCells})
            EXPECT_EQ(user.Enter(way, text), stored) << locale << ": " << text;
    }
}

TEST(EnteredValues, AreWholeNumbersAlsoWithABlankBetweenTheirThousands)
{
    TUser user("integer");
    for (const TUser::TWay way : {&TUser::Paste, &TUser::TypeIntoTheCell})
        EXPECT_EQ(user.Enter(way, "11 500"), "11500");
    EXPECT_EQ(user.Enter(&TUser::TypeIntoTheCell, "11 50"), "-");
}

TEST(EnteredValues, MayHaveTheDigitsOfTheUsersLanguage)
{
    QLocale::setDefault(QLocale("ar_EG"));
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    const std::tuple<const char*, const char*, const char*> values[] = {{"real", "٢٧٠٫٥", "270.5"},
                                                                        {"real", "3.125", "3.125"},
                                                                        {"integer", "١٤٠", "140"},
                                                                        {"date", "٢٠٢٦-١٢-٢٧", "'2026-12-27'"},
                                                                        {"text", "١٤٠", "'١٤٠'"}};
    for (const auto& [column, text, stored] : values) {
        TUser user(column);
        for (const TUser::TWay way : {&TUser::Paste, &TUser::PasteIntoTheCell, &TUser::SetCells})
            EXPECT_EQ(user.Enter(way, text), stored) << column;
    }
}

TEST(EnteredValues, LoseMarksAndWideSignsUnlessTheyAreTexts)
{
    const std::tuple<const char*, const char*, const char*> values[] = {
        {"real", "\u200E270.5\u200F", "270.5"},
        {"integer", "\u202A140\u202C", "140"},
        {"date", "\u20682026-12-27\u2069", "'2026-12-27'"},
        {"text", "\u200E140", "'\u200E140'"},
        {"real", "9。8", "9.8"},
        {"real", "1，960．50", "1960.5"},
        {"text", "9。5折", "'9。5折'"}};
    for (const auto& [column, text, stored] : values) {
        TUser user(column);
        for (const TUser::TWay way : {&TUser::Paste, &TUser::PasteIntoTheCell, &TUser::SetCells})
            EXPECT_EQ(user.Enter(way, text), stored) << column << ' ' << text;
    }
}

TEST(EnteredValues, AreNumbersWhereTheUserGroupsWithABlank)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    const std::pair<const char*, const char*> numbers[] = {{"1 234,5", "1234.5"},
                                                           {"1\u00A0234,5", "1234.5"},
                                                           {"1\u202F234,5", "1234.5"},
                                                           {"8.336.817", "8336817.0"},
                                                           {"12 05 2026", "-"}};
    const std::pair<const char*, const char*> typed[] = {{"12.500", "-"},    {"12.50", "12.5"},
                                                         {"0.125", "0.125"}, {"1234.567", "1234.567"},
                                                         {"12,500", "12.5"}, {"12,000", "12.0"}};
    TUser user("real");
    for (const char* locale : {"fr_FR", "pl_PL"}) {
        QLocale::setDefault(QLocale(locale));
        for (const auto& [text, stored] : numbers)
            EXPECT_EQ(user.Enter(&TUser::Paste, text), stored) << locale << ": " << text;
        for (const auto& [text, stored] : typed)
            for (const TUser::TWay way : {&TUser::TypeIntoTheCell, &TUser::TypeIntoTheRecordEditor, &TUser::SetCells})
                EXPECT_EQ(user.Enter(way, text), stored) << locale << ": " << text;
    }
}

TEST(EnteredValues, OfThreeFormsMeanTheSameInEveryColumnWhereCellsAreSet)
{
    const std::pair<const char*, const char*> forms[] = {
        {"null", "NULL"}, {"'as it is'", "'as it is'"}, {"x'00ff'", "X'00FF'"}};
    for (const char* column : {"plain", "text", "integer", "boolean", "date"}) {
        TUser user(column);
        for (const auto& [text, stored] : forms)
            EXPECT_EQ(user.Enter(&TUser::SetCells, text), stored) << column;
        EXPECT_EQ(user.Enter(&TUser::SetCells, "x'0'"), "-") << column;
    }
}

TEST(EnteredValues, AreTransferredAsTheyAreStored)
{
    QString script = "create table t(text text, integer integer, real real, boolean boolean, datetime datetime, "
                     "date date, time time);";
    for (const auto& [text, integer, real, boolean, dateTime, date, time] : Entries) {
        QStringList values = {QuotedStr(text), integer, real, boolean, dateTime, date, time};
        values.replaceInStrings(QRegularExpression("^-$"), "null");
        script += "insert into t values (" + values.join(", ") + ");";
    }
    TSourceDatabase source(script);
    TTestDatabase dest;
    TCopy(source, dest).Execute();
    EXPECT_TRUE(IsSameContent(ContentOf(dest), ContentOf(source)));
}
