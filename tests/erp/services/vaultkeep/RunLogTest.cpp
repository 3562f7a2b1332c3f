#include "erp/services/vaultkeep/RunLog.h"

#include "tests/support/Testing.h"

namespace {

const TChaveEstacao Station{"12342019", 1, 1};

} // namespace

TEST(RunLog, AFailedReportGoesBackInFrontOfWhatTheOtherThreadAdded)
{
    TRunLogs logs;
    logs.Add(Station, {.Lines = {"first"}, .ErroValidacao = true});
    const TRunLog unsent = logs.Take(Station);
    logs.Add(Station, {.Lines = {"meanwhile"}});

    logs.PutBack(Station, unsent);

    EXPECT_THAT(logs.Peek(Station).Lines, testing::ElementsAre("first", "meanwhile"));
    EXPECT_TRUE(logs.Peek(Station).ErroValidacao);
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
