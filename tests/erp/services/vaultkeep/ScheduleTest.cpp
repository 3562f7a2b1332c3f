#include "erp/services/vaultkeep/Schedule.h"

#include "tests/erp/services/vaultkeep/Installation.h"

namespace {

class Schedule : public TInstallation {
protected:
    Schedule() { AddStation(); }

    /// A check on a day of January 2024, which began on a Monday: "01 08:30". Gives the branches that it queued and
    /// empties the queue, as the backups would.
    QStringList Check(TSchedule& schedule, const QString& time)
    {
        Clock = QDateTime::fromString("2024-01-" + time + ":42", "yyyy-MM-dd HH:mm:ss");
        schedule.Tick();
        QStringList queued = Home.Column("SELECT FILIAL FROM HORARIO_EXECUCAO ORDER BY FILIAL");
        Home.Column("DELETE FROM HORARIO_EXECUCAO");
        return queued;
    }

    /// The same by a process that has just started.
    QStringList Check(const QString& time)
    {
        TSchedule schedule(Context());
        return Check(schedule, time);
    }
};

} // namespace

TEST_F(Schedule, EveryMinuteSinceTheLastCheckCountsOnce)
{
    struct TCase {
        QString Why;
        QString Hora;
        QString Day;
        /// A "!" marks the checks that queue a run.
        QStringList Checks;
    };
    const TCase cases[] = {
        {"its own minute, once", "0830", "SEGUNDA", {"01 08:29", "01 08:30!", "01 08:30", "01 08:31"}},
        {"the column's default", "08:00", "SEGUNDA", {"01 08:00!"}},
        {"another weekday", "0830", "TERCA", {"01 08:30", "02 08:30!"}},
        {"a busy hour", "0830", "SEGUNDA", {"01 08:00", "01 09:10!"}},
        {"yesterday's weekday", "2359", "DOMINGO", {"07 23:50", "08 00:05!"}},
        {"no past before the first check", "0830", "SEGUNDA", {"01 08:31"}},
        {"a day back", "0830", "SEGUNDA", {"01 08:00", "02 08:29!"}},
        {"no further", "0830", "SEGUNDA", {"01 08:00", "02 08:31"}},
        {"an hour that is repeated", "0830", "SEGUNDA", {"01 08:30!", "01 08:59", "01 08:00", "01 08:30", "01 09:01"}},
        {"a clock that was wrong", "0830", "SEGUNDA", {"20 12:00", "01 08:10", "01 08:31!"}},
        {"no time of day", "2500", "SEGUNDA", {"01 00:00", "01 23:59"}},
    };
    for (const TCase& test : cases) {
        Home.Column("DELETE FROM HORARIO");
        QFile::remove(Home.Path("vaultkeep.lastcheck"));
        AddSchedule(test.Hora, {test.Day});
        for (const QString& check : test.Checks)
            EXPECT_EQ(Check(check.left(8)).size(), check.count('!')) << test.Why << ": " << check;
    }
}

TEST_F(Schedule, EachWeekdayIsReadFromItsOwnColumn)
{
    const QStringList days = {"SEGUNDA", "TERCA", "QUARTA", "QUINTA", "SEXTA", "SABADO", "DOMINGO"};
    for (int day = 1; day <= days.size(); ++day) {
        AddStation({{"FILIAL", day}});
        AddSchedule("0830", {days[day - 1]}, day);
    }
    for (int day = 1; day <= days.size(); ++day)
        EXPECT_THAT(Check(QString("0%1 08:30").arg(day)), ElementsAre(QString::number(day)));
}

TEST_F(Schedule, OnlyActiveStationsOfPlatformOneAreQueuedAndOnlyOnce)
{
    AddStation({{"FILIAL", 2}, {"PLATAFORMA", 0}});
    AddStation({{"FILIAL", 3}, {"SITUACAO", "I"}});
    for (const int filial : {1, 2, 3})
        for (const char* hora : {"0800", "0801", "0900"})
            AddSchedule(hora, {"SEGUNDA"}, filial);
    TSchedule schedule(Context());

    for (const QTime time : {QTime(7, 59), QTime(8, 5), QTime(9, 0)}) {
        Clock = QDateTime({2024, 1, 1}, time);
        schedule.Tick();
    }

    EXPECT_THAT(Home.Column("SELECT FILIAL || SISTEMA FROM HORARIO_EXECUCAO"), ElementsAre("1LOJA"));
}

TEST_F(Schedule, ARunThatCouldNotBeStoredIsQueuedLaterAndTheOthersNotAgain)
{
    AddStation({{"FILIAL", 2}});
    AddSchedule("0830", {"SEGUNDA"}, 1);
    AddSchedule("0830", {"SEGUNDA"}, 2);
    TSchedule schedule(Context());
    Break("INSERT ON HORARIO_EXECUCAO WHEN NEW.FILIAL = 1");

    EXPECT_THAT(Check(schedule, "01 08:30"), ElementsAre("2"));
    EXPECT_THAT(Check(schedule, "01 08:31"), IsEmpty());
    Mend();
    EXPECT_THAT(Check("01 08:32"), Contains("1"));
    EXPECT_THAT(Check("01 08:33"), IsEmpty());
}

TEST_F(Schedule, StopsTheServiceWhenItsRowForbidsWork)
{
    AddSchedule("0830", {"SEGUNDA"});
    Home.AddProgram(TEnumSistema::Vaultkeep, {{"EXECUTAR", "N"}});

    EXPECT_THAT(Check("01 08:30"), IsEmpty());
    EXPECT_TRUE(Context().Thread.Stopping());
    EXPECT_THAT(Log(), ElementsAre("Verifica Execução", "Parando Execução"));
}
