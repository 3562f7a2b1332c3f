#include "erp/services/vaultkeep/RunLog.h"

#include "tests/support/Testing.h"

namespace {

const TChaveEstacao Station{"12342019", 1, 1};

} // namespace

TEST(RunLog, AFailedReportGoesBackInFrontOfWhatTheOtherThreadAdded)
{
    TRunLogs logs;
    logs.Add(Station, {.Lines = {"first"}, .ErroValidacao = true});
    const auto fail = [&](const TRunLog&) {
        logs.Add(Station, {.Lines = {"meanwhile"}});
        throw Exception("away");
    };

    EXPECT_RAISES(logs.Deliver(Station, fail), Exception, "away");

    EXPECT_THAT(logs.Peek(Station).Lines, testing::ElementsAre("first", "meanwhile"));
    EXPECT_TRUE(logs.Peek(Station).ErroValidacao);
}

TEST(RunLog, AFailureThatOneThreadReportsIsNotFollowedByAnEmptyReportOfTheOther)
{
    TRunLogs logs;
    logs.Add(Station, {.Lines = {"failed"}, .ErroValidacao = true});
    int reports = 0;

    logs.Deliver(Station, [&](const TRunLog&) {
        ++reports;
        logs.Deliver(Station, [&](const TRunLog&) { ++reports; });
    });

    EXPECT_EQ(reports, 1);
}

TEST(RunLog, WeeksOfTheSameFailureNeitherFillItNorPushOutTheRest)
{
    TRunLogs logs;
    logs.Add(Station, {.Lines = {"said once"}});
    for (int tick = 0; tick < 20'000; ++tick)
        logs.Add(Station, {.Lines = {"no connection"}});

    EXPECT_LE(logs.Peek(Station).Lines.size(), 5000);
    EXPECT_EQ(logs.Peek(Station).Lines.first(), "said once");
}

TEST(RunLog, AReportOutlivesTheProcessUntilItIsConfirmed)
{
    const TTempFolder home;
    QStringList failures;
    const auto keep = [&](TRunLogs& logs) {
        logs.KeepIn(home.Path("reports"), [&](const QString& message) { failures << message; });
    };
    const auto afterARestart = [&] {
        TRunLogs logs;
        keep(logs);
        return logs.Peek(Station);
    };
    home.Write("reports", "[{ cut short");
    TRunLogs logs;
    keep(logs);
    logs.Add(Station, {.Lines = {"não"}, .TransmitirAzure = true, .ErroValidacao = true, .TamanhoArquivo = 1LL << 40});

    logs.Deliver(Station, [&](const TRunLog&) {
        logs.Add(Station, {.Lines = {"meanwhile"}});
        const TRunLog kept = afterARestart();
        EXPECT_THAT(kept.Lines, testing::ElementsAre("não", "meanwhile"));
        EXPECT_TRUE(kept.TransmitirAzure && kept.ErroValidacao);
        EXPECT_EQ(kept.TamanhoArquivo, 1LL << 40);
    });

    EXPECT_THAT(afterARestart().Lines, testing::ElementsAre("meanwhile"));
    EXPECT_FALSE(afterARestart().IsWorthReporting());
    EXPECT_EQ(failures.size(), 1);
}
