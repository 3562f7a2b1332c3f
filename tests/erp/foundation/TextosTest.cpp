#include "erp/foundation/Textos.h"

#include "tests/support/Testing.h"

namespace {

TEST(Textos, TextsAreCleanedForTheErpAndEncodedForAddresses)
{
    EXPECT_EQ(RemoveAcentos("  D'Ávila & <Irmãos>\t\"nº#1\" 5€ é"), "D Avila  Irmaos n  1 5C e");
    EXPECT_EQ(RemoveAcentos("a\\b|ñ~(x)@_"), "a b   (x)@_");
    EXPECT_EQ(SomenteNumeros("11.222.333/0001-81 ٣"), "11222333000181");
    EXPECT_EQ(URLEncode("a b=ç&+/?:~*<>#%\"{}|\\^[]`!'"),
              "a%20b%3D%C3%A7&+/?:~%2A%3C%3E%23%25%22%7B%7D%7C%5C%5E%5B%5D%60!'");
    EXPECT_EQ(FormataMoeda(Currency::FromDouble(1234567.5)), "1.234.567,50");
    EXPECT_EQ(FormataMoeda(Currency::FromDouble(-123.456)), "-123,46");
}

TEST(Textos, AStateRegistrationIsRefusedOnlyWhereTheLibraryIs)
{
    const struct {
        QString Library, Number, State, Taxpayer, Result;
    } cases[] = {{SAMPLE_CHECK, "1.2-3", "GO", "N", "Inscrição Inválida para GO"},
                 {SAMPLE_CHECK, "1.2-3", "SP", "S", ""},
                 {SAMPLE_CHECK, "000.000", "SP", "S", "Inscrição Inválida para SP"},
                 {SAMPLE_CHECK, "000.000", "SP", "N", ""},
                 {SAMPLE_CHECK, "ISENTO", "SP", "S", "as before"},
                 {InscricaoEstadualLibrary(), "000.000", "SP", "S", "as before"}};
    for (const auto& each : cases) {
        QString result = "as before";
        QString shown;
        ValidaInscricaoEstadual(
            each.Number, each.State, each.Taxpayer, result, [&](const QString& text) { shown = text; }, each.Library);
        EXPECT_EQ(result, each.Result) << each.Number;
        EXPECT_EQ(shown.contains("ISENTO"), each.State == "GO");
    }
}

} // namespace
