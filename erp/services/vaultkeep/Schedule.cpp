#include "erp/services/vaultkeep/Schedule.h"

#include "platform/rtl/Streams.h"

#include <QFile>

#include <array>

namespace {

constexpr QStringView MinuteFormat = u"yyyy-MM-ddTHH:mm";
constexpr qint64 Minute = 60;
constexpr qint64 MaxLookBack = 24 * 60 * Minute;
/// A last check that lies further ahead is not the end of summer time, but a clock that was wrong.
constexpr qint64 MaxAhead = 2 * 60 * Minute;

struct TWeekday {
    const char* Name;
    QString TModelHorario::*Flag;
};

const TWeekday& WeekdayOf(QDate date)
{
    static constexpr std::array<TWeekday, 7> Weekdays = {{{"SEGUNDA", &TModelHorario::Segunda},
                                                          {"TERÇA", &TModelHorario::Terca},
                                                          {"QUARTA", &TModelHorario::Quarta},
                                                          {"QUINTA", &TModelHorario::Quinta},
                                                          {"SEXTA", &TModelHorario::Sexta},
                                                          {"SÁBADO", &TModelHorario::Sabado},
                                                          {"DOMINGO", &TModelHorario::Domingo}}};
    return Weekdays[date.dayOfWeek() - Qt::Monday];
}

QDateTime MinuteOf(QDate date, QTime time)
{
    return {date, {time.hour(), time.minute()}, Qt::UTC};
}

/// The minutes up to and with this one count as checked.
QDateTime CheckedUntil(const QDateTime& lastCheck, const QDateTime& now)
{
    if (!lastCheck.isValid() || now.secsTo(lastCheck) > MaxAhead)
        return now.addSecs(-Minute);
    return std::max(lastCheck, now.addSecs(-MaxLookBack));
}

bool FallsDue(const TModelHorario& horario, const QDateTime& after, const QDateTime& now)
{
    const QTime time = QTime::fromString(horario.Horario.trimmed().remove(':'), "HHmm");
    for (QDate day = after.date(); time.isValid() && day <= now.date(); day = day.addDays(1)) {
        const QDateTime due = MinuteOf(day, time);
        if (horario.*WeekdayOf(day).Flag == "S" && after < due && due <= now)
            return true;
    }
    return false;
}

} // namespace

TSchedule::TSchedule(TStepContext& context) : FContext(context)
{
    // Without the file the schedule starts with the current minute, which is better than not starting.
    FContext.Thread.GetFrame().GetLog().Attempt([this] { FLastCheck = ReadLastCheck(); });
}

void TSchedule::Tick()
{
    if (!FContext.BeginTick("ThreadHorario")) {
        FContext.Thread.GetFrame().PararServico();
        return;
    }

    const QDateTime clock = FContext.Now();
    const TMinute now = MinuteOf(clock.date(), clock.time());
    FLastCheck = CheckedUntil(FLastCheck, now);
    bool allStored = true;
    for (const TModelEstacao& estacao : FContext.DM.Estacoes.listagemAtivas())
        allStored &= !FContext.FailureOf([&] { CheckStation(estacao, now); });

    if (allStored) {
        FLastCheck = std::max(FLastCheck, now);
        FServedUntil.clear();
    }
    WriteFileBytes(FileName(), FLastCheck.toString(MinuteFormat).toLatin1());
}

void TSchedule::CheckStation(const TModelEstacao& estacao, const TMinute& now)
{
    FContext.Log(estacao.ToString());
    FContext.Log("Estação Ativa...");
    if (!estacao.isPlataformaGeraFBKeZIP())
        return;
    FContext.Log("mEstacaoAtiva.isPlataformaGeraFBKeZIP");
    FContext.Log(WeekdayOf(now.date()).Name + now.toString(" - HH:mm"));
    FContext.Thread.IniciarWatchpost();

    TMinute& servedUntil = FServedUntil.try_emplace(estacao.Chave(), FLastCheck).first->second;
    const TMinute after = CheckedUntil(servedUntil, now);
    bool due = false;
    for (const TModelHorario& horario : FContext.DM.Horarios.listagem(estacao)) {
        FContext.Log(horario.ToString());
        due |= FallsDue(horario, after, now);
    }
    if (due)
        Queue(estacao);
    servedUntil = std::max(after, now);
}

void TSchedule::Queue(const TModelEstacao& estacao) const
{
    FContext.BackupAskedAt[estacao.Chave()] = FContext.Now();
    // One backup makes up for all that a fault has held back.
    for (const TModelHorarioExecucao& queued : FContext.DM.Execucoes.listagemExecucao())
        if (queued.Estacao.Chave() == estacao.Chave())
            return;
    FContext.Log("Registrar horário no banco ");
    RequireStored(FContext.DM.Execucoes.inserirAtualizar({.Estacao = estacao, .Sistema = estacao.identificarSistema()}),
                  "the backup that is due");
}

QString TSchedule::FileName() const
{
    return FContext.Settings().GetHome() + "vaultkeep.lastcheck";
}

TSchedule::TMinute TSchedule::ReadLastCheck() const
{
    if (!QFile::exists(FileName()))
        return {};
    return QDateTime::fromString(ReadFileBytes(FileName()).trimmed() + 'Z', Qt::ISODate);
}
