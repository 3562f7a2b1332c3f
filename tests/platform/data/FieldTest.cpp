#include "platform/data/FieldClasses.h"
#include "platform/data/Params.h"
#include "tests/support/Testing.h"
#include "tests/support/data/PeopleDataSet.h"

#include <QBuffer>

namespace {

/// A third field of any type, in a record that is being inserted.
struct TScratchField {
    explicit TScratchField(TFieldType type)
    {
        DataSet.AddField("Id", ftLargeint);
        DataSet.AddField("Name", ftWideString);
        Field = &DataSet.AddField("F", type, 2);
        DataSet.Open();
        DataSet.Append();
    }

    TField* operator->() const { return Field; }

    TPeopleDataSet DataSet;
    TField* Field;
};

TEST(Field, ReadsBackWhatWasTyped)
{
    const struct {
        TFieldType Type;
        const char* Typed;
        const char* Text;
    } cases[] = {
        {ftString, "longer than its size", "longer than its size"},
        {ftLargeint, " -9007199254740993 ", "-9007199254740993"},
        {ftLargeint, "TRUE", "1"},
        {ftFloat, "TRUE", "1"},
        {ftBoolean, "t", "True"},
        {ftBoolean, "0", "False"},
        {ftFloat, "0.1", "0.1"},
        {ftCurrency, "922337203685477.5807", "922337203685477.5807"},
        {ftDate, "2020-01-31", "2020-01-31"},
        {ftGuid, "57b7525e-9944-428e-a7b5-2c932f2035e7", "{57B7525E-9944-428E-A7B5-2C932F2035E7}"},
        {ftBlob, "ação", "ação"},
    };
    for (const auto& entry : cases) {
        const TScratchField field(entry.Type);
        field->SetText(entry.Typed);
        EXPECT_EQ(field->GetText(), entry.Text);
        field->SetText("");
        EXPECT_EQ(field->IsNull(), entry.Type != ftString && entry.Type != ftBlob) << entry.Typed;
    }
}

TEST(Field, RefusesWhatDoesNotFitAndKeepsItsValue)
{
    const std::pair<TFieldType, QString> cases[] = {
        {ftInteger, "2147483648"},
        {ftLargeint, "1x"},
        {ftFloat, "1x"},
        {ftDate, "2020-02-30"},
        {ftGuid, "{57B7525E-9944-428E-A7B5-2C932F2035E7}x"},
    };
    for (const auto& entry : cases) {
        const TScratchField field(entry.first);
        EXPECT_RAISES(field->SetText(entry.second), EDatabaseError,
                      "'" + entry.second + "' is not a valid value for field 'F'");
        EXPECT_TRUE(field->IsNull());
        EXPECT_FALSE(field.DataSet.GetModified());
    }
}

TEST(Field, AnotherFormIsRefusedWithTheRightOne)
{
    const struct {
        TFieldType Type;
        QString Text;
        QString RightForm;
    } cases[] = {
        {ftDate, "15/12/2026", "A date is written as 2026-12-15."},
        {ftDateTime, "15/12/2026", "A date is written as 2026-12-15."},
        {ftTime, "noon", "A time is written as 09:00."},
        {ftBoolean, "Sí", "Yes is written as 1, no as 0."},
        {ftLargeint, "12,50", "It takes whole numbers only; one of the type REAL takes others."},
    };
    for (const auto& entry : cases) {
        const TScratchField field(entry.Type);
        EXPECT_RAISES(field->SetText(entry.Text), EDatabaseError,
                      "'" + entry.Text + "' is not a valid value for field 'F'. " + entry.RightForm);
        EXPECT_TRUE(field->IsNull());
    }
}

TEST(Field, ADisplayFormatRoundsOnlyWhatIsShown)
{
    QLocale::setDefault(QLocale(QLocale::German));
    const TScratchField field(ftFloat);
    field->SetText("1234,5061");
    for (const auto& [format, shown] :
         {std::pair{"0.00", "1234,51"}, {"#,##0.0", "1.234,5"}, {"0.0#####", "1234,5061"}, {"0", "1235"}}) {
        field->SetDisplayFormat(format);
        EXPECT_EQ(field->GetDisplayText(), shown);
        EXPECT_EQ(field->GetText(), "1234,5061");
    }
    QLocale::setDefault(QLocale::c());
}

TEST(Field, BlobsPassThroughStreams)
{
    const TScratchField field(ftBlob);
    auto& blob = dynamic_cast<TBlobField&>(*field.Field);
    QByteArray bytes("\0\xFF\0", 3);
    QBuffer in(&bytes);
    QBuffer out;
    ASSERT_TRUE(in.open(QIODevice::ReadOnly) && out.open(QIODevice::WriteOnly));
    blob.LoadFromStream(in);
    blob.SaveToStream(out);
    EXPECT_EQ(out.data(), bytes);
    EXPECT_EQ(blob.GetDisplayText(), "(blob)");
}

TEST(Field, KeepsItsValuesWhenMovedInAnOpenDataSet)
{
    TPeopleDataSet people(1);
    people.Open();
    people.Name().SetIndex(0);
    EXPECT_EQ(people.GetFields()[0].GetAsString(), "P1");
}

TEST(Field, NamesAreUniqueWithoutRegardToCase)
{
    TPeopleDataSet people;
    people.AddField("a", ftFloat).SetFieldName("b");
    people.AddField("a", ftFloat);
    EXPECT_RAISES(people.AddField("B", ftFloat), EDatabaseError, "A field named 'B' already exists");
    EXPECT_RAISES(people.AddField("c", ftCursor), EDatabaseError, "Field 'c' is of an unsupported type: ftCursor");
}

TEST(Params, NullIsAValueButAClearedParameterHasNone)
{
    TParams given;
    given.Add("a").SetValue(QByteArray());
    given.Add("b").SetValue({});
    given.Add("c").SetValue(1);
    given.ParamByName("C").Clear();

    TParams params;
    for (const char* name : {"c", "B", "a"})
        params.Add(name);
    params.AssignValues(given);
    EXPECT_FALSE(params[0].GetBound());
    EXPECT_TRUE(params[1].GetBound() && params[1].IsNull());
    EXPECT_TRUE(params[2].GetDataType() == ftBlob && !params[2].IsNull());
    EXPECT_RAISES(params.ParamByName("d"), EDatabaseError, "Parameter 'd' not found");
}

} // namespace
