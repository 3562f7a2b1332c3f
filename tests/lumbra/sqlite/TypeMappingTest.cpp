#include "lumbra/core/objects/JSONSerializer.h"
#include "lumbra/sqlite/TypeMappingExt.h"
#include "tests/support/Testing.h"

TEST(TypeMappings, ReadAnyDeclarationThatSQLiteAccepts)
{
    const std::tuple<const char*, TFieldType, int, int> cases[] = {
        {"varchar(40)", ftWideString, 40, 0},
        {"VARCHAR(9000)", ftWideMemo, 0, 0},
        {" NUMERIC ( 10 , 2 ) ", ftFloat, 10, 2},
        {"UNSIGNED BIG INT", ftLargeint, 0, 0},
        {"NCLOB", ftWideString, 0, 0},
        {"clob", ftWideMemo, 0, 0},
        {"floating point", ftLargeint, 0, 0},
        {"PHOTO", ftGraphic, 0, 0},
        {"", ftWideString, 0, 0},
        {"numeric(1.5)", ftFloat, 0, 0},
        {"varchar(99999999999)", ftWideString, 0, 0},
        {"varchar(-5)", ftWideString, 0, 0},
        {"x(y", ftWideString, 0, 0},
        {"decimal(10,2) unsigned", ftFloat, 0, 0},
    };
    for (const auto& [declared, dataType, size, precision] : cases) {
        const TMappedType type = DefaultTypeMappings().SQLStrToDataType(declared);
        EXPECT_EQ(std::tie(type.DataType, type.Size, type.Precision), std::tie(dataType, size, precision)) << declared;
    }
}

TEST(TypeMappings, NameAFieldTypeByWhatTheTableHas)
{
    EXPECT_EQ(DefaultTypeMappings().Items().size(), 47);
    EXPECT_EQ(DefaultTypeMappings().DataTypeToSQLStr(ftWideString, 50), "CHAR(50)");
    EXPECT_EQ(DefaultTypeMappings().DataTypeToSQLStr(ftFloat, 10, 2), "FLOAT(10,2)");

    TDLTypeMappings own;
    own.AddTypeMapping("whole", ftLargeint);
    own.AddTypeMapping("words", ftString);
    EXPECT_EQ(own.DataTypeToSQLStr(ftSmallint), "WHOLE");
    EXPECT_EQ(own.DataTypeToSQLStr(ftWideMemo), "WORDS");
    EXPECT_EQ(own.DataTypeToSQLStr(ftDate), "UNKNOWN");
    EXPECT_EQ(own.SQLStrToDataType("words").DataType, ftWideString);
    EXPECT_EQ(own.SQLStrToDataType("int").DataType, ftUnknown);
    EXPECT_THROW(own.AddTypeMapping("Whole", ftFloat), EAssertionFailed);
}

TEST(TypeMappings, TheUsersListSurvivesEditingSortingAndStoring)
{
    RegisterClass<TDLTypeMappingExt>();
    TDLTypeMappingsExt edited;
    edited.Assign(DefaultTypeMappings());
    edited.Sort();
    ASSERT_EQ(edited[0]->GetDeclaredType(), "BIGINT");
    edited[0]->SetDisplayType("widememo");

    TDLTypeMappingsExt read;
    JSONToObject(ObjectToJSON(&edited), &read);
    TDLTypeMappings applied;
    read.AssignTo(applied);

    EXPECT_EQ(applied.Items().size(), 47);
    EXPECT_EQ(applied.SQLStrToDataType("bigint").DataType, ftWideMemo);
}
