#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/core/dataset/FieldLiteral.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "tests/support/Testing.h"
#include "tests/support/data/PeopleDataSet.h"

#include <QBuffer>

namespace {

const QString Guid = "{57B7525E-9944-428E-A7B5-2C932F2035E8}";

/// An open in-memory dataset with the single field F.
struct TColumn : TDLMemDataSet {
    explicit TColumn(TFieldType type, const QVariantList& values = {})
    {
        InstallDateTimeFields();
        F = &AddField("F", type, 3);
        Open();
        for (const QVariant& value : values)
            AppendRecord({value});
    }

    TField* F;
};

TEST(RecData, EveryTypeIsStoredShownAndWrittenAsSQL)
{
    const struct {
        TFieldType Type;
        QVariant Value;
        const char* Hex;
        QString Text;
        QString Literal;
    } cases[] = {
        {ftString, "ç'€ long", "e7002700ac2020006c006f006e006700", "ç'€ long", "'ç''€ long'"},
        {ftMemo, "", "", "", "''"},
        {ftWideMemo, QVariant(), "", "", "null"},
        {ftInteger, -2, "feffffff", "-2", "-2"},
        {ftLargeint, 258, "0201000000000000", "258", "258"},
        {ftBoolean, true, "01", "True", "1"},
        {ftFloat, 1234.5, "00000000004a9340", "1234.5", "1234.5"},
        {ftCurrency, "1.5", "983a000000000000", "1.5", "1.5"},
        {ftDate, "2459000.5", "00000000c079e540", "2020-05-31", "'2020-05-31'"},
        {ftTime, "12:00", "000000000000e03f", "12:00:00.000", "'12:00:00.000'"},
        {ftDateTime, VarFrom(TDateTime(2.5)), "0000000000000440", "1900-01-01 12:00:00.000",
         "'1900-01-01 12:00:00.000'"},
        {ftGuid, Guid, "5e52b75744998e42a7b52c932f2035e8", Guid, "'" + Guid + "'"},
        {ftBlob, QByteArray("\nA"), "0a41", "\nA", "x'0A41'"},
        {ftGraphic, QByteArray(), "", "", "x''"},
    };
    for (const auto& entry : cases) {
        SCOPED_TRACE(entry.Literal);
        const TColumn column(entry.Type, {entry.Value});
        EXPECT_EQ(column.F->IsNull(), VarIsNull(entry.Value));
        EXPECT_EQ(column.GetRawFieldData(*column.F).value_or("").toHex(), entry.Hex);
        EXPECT_EQ(column.F->GetText(), entry.Text);
        EXPECT_EQ(FieldToSQLLiteral(*column.F), entry.Literal);
    }
}

TEST(RecData, AMistypedDateIsRefusedRatherThanStoredAsDayZero)
{
    TColumn column(ftDate, {"2020-01-31"});
    column.Edit();
    EXPECT_RAISES(column.F->SetText("2020-02-30"), EDatabaseError, "'2020-02-30' is not a valid value for field 'F'");
    EXPECT_EQ(column.F->GetText(), "2020-01-31");
}

TEST(RecData, SortsNullFirstAndEmptyLast)
{
    const struct {
        TFieldType Type;
        QVariantList Values;
        QStringList Sorted;
    } cases[] = {
        {ftLargeint, {256, -1, QVariant(), 2}, {"", "-1", "2", "256"}},
        {ftFloat, {0.5, -3, 10}, {"-3", "0.5", "10"}},
        {ftWideString, {"", "b", "ab", "a"}, {"a", "ab", "b", ""}},
    };
    for (const auto& entry : cases) {
        TColumn column(entry.Type, entry.Values);
        column.Sort(*column.F);
        EXPECT_EQ(ColumnOf(column, "F"), entry.Sorted);
        column.Sort(*column.F, Qt::DescendingOrder);
        EXPECT_EQ(ColumnOf(column, "F"), QStringList(entry.Sorted.rbegin(), entry.Sorted.rend()));
    }
}

TEST(RecData, OnlyWhatAnEditWritesCountsAsModified)
{
    TDLMemDataSet data;
    const TField& a = data.AddField("a", ftWideString);
    TField& b = data.AddField("b", ftWideString);
    data.Open();
    data.AppendRecord({"1", "2"});
    EXPECT_TRUE(data.GetActiveRecData()->GetModified(a));

    data.Edit();
    data.SetRawFieldData(b, QByteArray("x\0", 2));
    EXPECT_FALSE(data.GetActiveRecData()->GetModified(a));
    EXPECT_TRUE(data.GetActiveRecData()->GetModified(b));
    EXPECT_EQ(b.GetAsString() + b.GetOldValue().toString(), "x2");
}

TEST(RecData, AStreamThatHoldsLessThanItClaimsChangesNothing)
{
    TColumn column(ftBlob, {QByteArray("abc")});
    QBuffer saved;
    saved.open(QIODevice::WriteOnly);
    column.GetActiveRecData()->SaveToStream(saved);
    EXPECT_EQ(saved.data().toHex(), "0703000000616263");

    const std::unique_ptr<TDLRecData> record = column.CreateRecData();
    const auto load = [&](QByteArray bytes) {
        QBuffer stream(&bytes);
        stream.open(QIODevice::ReadOnly);
        record->LoadFromStream(stream);
    };
    load(saved.data());
    for (const char* hex : {"07ffffff7f61", "07ffffffff", "0703"})
        EXPECT_THROW(load(QByteArray::fromHex(hex)), EStreamError) << hex;
    EXPECT_EQ(record->GetField(*column.F), QByteArray("abc"));
}

TEST(RecData, ForeignTypesMapToTheNearestOneThatRecordsHold)
{
    for (const auto& [type, mapped] : {std::pair{ftSmallint, ftLargeint},
                                       {ftInteger, ftInteger},
                                       {ftBCD, ftFloat},
                                       {ftVarBytes, ftBlob},
                                       {ftTimeStamp, ftWideString},
                                       {ftDataSet, ftUnknown}})
        EXPECT_EQ(DataTypeToSupportedDataType(type), mapped);
    EXPECT_EQ(DataTypeToSupportedDataType(ftInteger, RecordFieldTypes - TFieldTypes{ftInteger}), ftLargeint);
}

} // namespace
