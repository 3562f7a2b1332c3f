#include "lumbra/core/values/ISO8601Parser.h"

#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

/// What a field is when its digits are not there; no date or time accepts it.
constexpr int Missing = -1;
constexpr int DaysPerWeek = 7;

/// Reads one text from left to right. Fields are not checked as they come: QDate and QTime do that.
class TMomentReader {
public:
    explicit TMomentReader(QStringView text) : FRest(text) {}

    std::optional<TWrittenMoment> ReadStandard()
    {
        TWrittenMoment moment;
        if (Skip(u"Tt")) {
            FExtended = FRest.contains(u':');
            moment.Time = ReadTime();
            return Finish(moment);
        }
        moment.Date = ReadDate();
        if (!moment.Date.isValid())
            return std::nullopt;
        if (Skip(u"Tt ")) {
            moment.Time = ReadTime();
            if (!FRest.isEmpty() && !(moment.Offset = ReadOffset()))
                return std::nullopt;
        }
        return Finish(moment);
    }

    std::optional<TWrittenMoment> ReadPlain()
    {
        TWrittenMoment moment;
        if (CountDigits() == 4) {
            const int year = Number(4);
            const int month = Skip(u"-") ? Number(2) : Missing;
            moment.Date = QDate(year, month, Skip(u"-") ? Number(2) : Missing);
            const QChar next = FRest.isEmpty() ? QChar(u' ') : FRest.front();
            // Whoever mistypes 2020-01-025 does not mean the 2nd.
            if (!moment.Date.isValid() || (next.isLetterOrNumber() && next.toUpper() != u'T'))
                return std::nullopt;
            FRest = FRest.mid(1).trimmed();
            if (FRest.isEmpty())
                return moment;
        }
        if (FRest.size() < 3 || FRest[2] != u':')
            return std::nullopt;
        moment.Time = ReadTime();
        return Finish(moment);
    }

private:
    std::optional<TWrittenMoment> Finish(const TWrittenMoment& moment) const
    {
        return FRest.isEmpty() && moment.Time.isValid() ? std::optional(moment) : std::nullopt;
    }

    QDate ReadDate()
    {
        const int year = Number(4);
        if (year == Missing)
            return {};
        FExtended = Skip(u"-");
        if (Skip(u"Ww"))
            return ReadWeekDate(year);
        const qsizetype digits = CountDigits();
        if (digits == 0 && !FExtended)
            return {year, 1, 1};
        if (digits == 3) {
            const QDate date = QDate(year, 1, 1).addDays(Number(3) - 1);
            return date.year() == year ? date : QDate();
        }
        const int month = Number(2);
        return {year, month, !FExtended || Skip(u"-") ? Number(2) : 1};
    }

    QDate ReadWeekDate(int year)
    {
        constexpr int LastWeek = 53;
        const int week = Number(2);
        const int day = NextField(u"-") ? Number(1) : Missing;
        if (week < 1 || week > LastWeek || day < 1 || day > DaysPerWeek)
            return {};
        // The 4th of January lies in week 1 of every year.
        const QDate anchor(year, 1, 4);
        return anchor.addDays((week - 1) * DaysPerWeek + day - anchor.dayOfWeek());
    }

    QTime ReadTime()
    {
        const int hour = Number(2);
        if (!NextField(u":"))
            return {hour, 0};
        const int minute = Number(2);
        if (!NextField(u":"))
            return {hour, minute};
        const int second = Number(2);
        return {hour, minute, second, Skip(u".,") ? ReadMilliseconds() : 0};
    }

    /// A decimal fraction of any length; what is finer than a millisecond is cut off.
    int ReadMilliseconds()
    {
        const qsizetype digits = CountDigits();
        int milliseconds = 0;
        for (qsizetype i = 0; i < 3; ++i)
            milliseconds = milliseconds * 10 + (i < digits ? FRest[i].unicode() - u'0' : 0);
        FRest = FRest.sliced(digits);
        return milliseconds;
    }

    std::optional<int> ReadOffset()
    {
        Skip(u" ");
        if (Skip(u"Zz"))
            return 0;
        const bool west = FRest.startsWith(u'-');
        if (!Skip(u"+-"))
            return std::nullopt;
        const int hours = Number(2);
        const QTime offset(hours, Skip(u":") || !FRest.isEmpty() ? Number(2) : 0);
        if (!offset.isValid())
            return std::nullopt;
        const int seconds = QTime(0, 0).secsTo(offset);
        return west ? -seconds : seconds;
    }

    /// Whether another field follows: after its separator, or at once in the basic format.
    bool NextField(QStringView separator) { return FExtended ? Skip(separator) : CountDigits() > 0; }

    bool Skip(QStringView anyOf)
    {
        if (FRest.isEmpty() || std::ranges::find(anyOf, FRest.front()) == anyOf.end())
            return false;
        FRest = FRest.sliced(1);
        return true;
    }

    qsizetype CountDigits() const
    {
        qsizetype count = 0;
        while (count < FRest.size() && IsAsciiDigit(FRest[count].unicode()))
            ++count;
        return count;
    }

    int Number(qsizetype digits)
    {
        if (CountDigits() < digits)
            return Missing;
        int value = 0;
        for (const QChar digit : FRest.first(digits))
            value = value * 10 + (digit.unicode() - u'0');
        FRest = FRest.sliced(digits);
        return value;
    }

    QStringView FRest;
    bool FExtended = true;
};

} // namespace

std::optional<TWrittenMoment> ParseISO8601(QStringView text)
{
    return TMomentReader(text).ReadStandard();
}

std::optional<TWrittenMoment> ParsePlainDateTime(QStringView text)
{
    return TMomentReader(text).ReadPlain();
}
