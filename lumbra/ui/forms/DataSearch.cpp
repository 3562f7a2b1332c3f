#include "lumbra/ui/forms/DataSearch.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/core/Identifiers.h"
#include "lumbra/core/dataset/RecData.h"
#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/core/values/LetterCase.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/data/DataSet.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/WindowMessages.h"

#include <QElapsedTimer>
#include <QLocale>
#include <QRegularExpression>
#include <QScopeGuard>

#include <algorithm>
#include <limits>

namespace {

constexpr int PageRows = 256;
constexpr qint64 NoEnd = std::numeric_limits<qint64>::max();

/// Case folding passes over the Turkish İ and ı, which pair with i and I.
QString WithPlainI(QString text)
{
    return text.replace(u'İ', u'i').replace(u'ı', u'i');
}

/// A number, or a part of one, as it may stand in a cell's editor, in SQL and in a cell. None for any other text.
QStringList SpellingsOfNumber(const QString& text)
{
    const QLocale locale;
    const QString plain = WithLatinDigitsAndNoMarks(text).replace(locale.decimalPoint(), ".").replace(u'−', u'-');
    if (!std::ranges::all_of(plain, [](QChar c) { return QStringView(u"0123456789.-").contains(c); }))
        return {};
    const QString edited = QString(plain).replace(u'.', locale.decimalPoint());
    QString shown = QString(edited).replace(u'-', locale.negativeSign());
    for (QChar& character : shown)
        if (character.isDigit())
            character = QChar(locale.zeroDigit().front().unicode() + character.digitValue());
    QStringList spellings{edited, text, plain, shown};
    spellings.removeDuplicates();
    return spellings;
}

/// The test of one value.
class TTextMatcher {
public:
    explicit TTextMatcher(const TSearchOptions& options)
        : FCase(options.gbSearchCaseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive),
          FSpellings(SpellingsOf(options.gsSearchText)), FNumberSpellings(SpellingsOfNumber(options.gsSearchText)),
          FWholeWords(options.gbSearchWholeWords)
    {
        FNumberWithoutZeros = FNumberSpellings.value(0);
        while (FNumberWithoutZeros.endsWith(u'0'))
            FNumberWithoutZeros.chop(1);
        if (FNumberWithoutZeros.endsWith(FDecimalPoint))
            FNumberWithoutZeros.chop(FDecimalPoint.size());
        if (!options.gbSearchRegex)
            return;
        FExpression.emplace(options.gsSearchText, QRegularExpression::UseUnicodePropertiesOption);
        if (!FExpression->isValid())
            throw Exception(Localize("Invalid regular expression: %s", FExpression->errorString()));
    }

    /// `textOf` gives the value's text in either form. A cell may show a number with more or fewer decimals than it
    /// has.
    template <class TextOf>
    bool Matches(const TField& field, TextOf textOf) const
    {
        const QStringList& spellings = field.IsNumber() && !FNumberSpellings.isEmpty() ? FNumberSpellings : FSpellings;
        const QString edited = textOf(field, TTextForm::Edit);
        return Matches(edited, spellings) ||
               (MayShowOtherwise(field, edited) && Matches(textOf(field, TTextForm::Display), spellings));
    }

private:
    /// Whether the cell may show the searched number though it is not in the edited text: in the zeros that are added
    /// to that, or because it is rounded. Writing each number of a big table once more would take its time.
    bool MayShowOtherwise(const TField& field, const QString& edited) const
    {
        if (!field.IsNumber() || field.GetDisplayFormat().isEmpty() || (FNumberSpellings.isEmpty() && !FExpression))
            return false;
        const qsizetype point = edited.lastIndexOf(FDecimalPoint);
        return FExpression || edited.contains(FNumberWithoutZeros) ||
               (point >= 0 && edited.size() - point - 1 > field.GetPrecision());
    }

    bool Matches(const QString& value, const QStringList& spellings) const
    {
        if (FExpression && MatchesExpression(value))
            return true;
        const bool hasOtherI = FReadsEachI && (value.contains(u'İ') || value.contains(u'ı'));
        const auto containsSpelling = [&](const QString& text) {
            return std::ranges::any_of(spellings, [&](const QString& spelling) { return Contains(text, spelling); });
        };
        return hasOtherI ? containsSpelling(WithPlainI(value)) : containsSpelling(value);
    }

    /// Greek capitals have no accents, so that a name is written in two ways that differ in more than case.
    QStringList SpellingsOf(const QString& text) const
    {
        if (FCase == Qt::CaseSensitive)
            return {text};
        const QString plain = WithPlainI(text);
        const QString capitals = WithPlainI(WithCapitals(text, TCapitals::All));
        return plain.compare(capitals, FCase) == 0 ? QStringList{plain} : QStringList{plain, capitals};
    }

    static bool IsWordPart(const QString& value, qsizetype index)
    {
        if (index < 0 || index >= value.size())
            return false;
        char32_t character = value[index].unicode();
        const qsizetype high = value[index].isLowSurrogate() ? index - 1 : index;
        if (high >= 0 && high + 1 < value.size() && value[high].isHighSurrogate())
            character = QChar::surrogateToUcs4(value[high], value[high + 1]);
        return QChar::isLetterOrNumber(character) || QChar::isMark(character);
    }

    bool MatchesExpression(const QString& value) const
    {
        const QRegularExpressionMatch match = FExpression->match(value);
        // Half a surrogate pair makes a match invalid too, but that is no fault of the expression.
        if (!match.isValid() && value.isValidUtf16())
            throw Exception(Localize("The regular expression is too complex to be tested on this data"));
        return match.hasMatch();
    }

    bool Contains(const QString& value, const QString& text) const
    {
        for (qsizetype at = value.indexOf(text, 0, FCase); at >= 0; at = value.indexOf(text, at + 1, FCase)) {
            if (!FWholeWords || (!IsWordPart(value, at - 1) && !IsWordPart(value, at + text.size())))
                return true;
        }
        return false;
    }

    Qt::CaseSensitivity FCase;
    QStringList FSpellings;
    QStringList FNumberSpellings;
    QString FNumberWithoutZeros;
    QString FDecimalPoint = QLocale().decimalPoint();
    bool FReadsEachI = FCase == Qt::CaseInsensitive && FSpellings.first().contains(u'i', Qt::CaseInsensitive);
    bool FWholeWords;
    std::optional<QRegularExpression> FExpression;
};

/// In the current record, from which a long value is fetched.
QString CurrentText(const TField& field, TTextForm form)
{
    return form == TTextForm::Edit ? field.GetText() : field.GetDisplayText();
}

QList<TField*> SearchedFields(const TDataSet& dataSet, const TSearchOptions& options)
{
    QList<TField*> fields;
    for (const QString& name : SplitIdentifierList(options.gsFieldsText, u','))
        fields.append(&dataSet.FieldByName(name));
    return fields.isEmpty() ? SearchableFields(dataSet) : fields;
}

/// One search through one dataset. It reads pages of rows and leaves the cursor alone, until it meets a value
/// that only the cursor can fetch. From then on it walks with the cursor: taking turns would make the
/// dataset start its statement anew each time.
class TRowScan {
public:
    TRowScan(TDataSet& dataSet, const TSearchOptions& options, const TMethodOf<qint64, bool&>& onProgress)
        : FDataSet(&dataSet), FMatcher(options), FOnProgress(onProgress), FStartRow(dataSet.GetRecordIndex())
    {
        std::ranges::copy(SearchedFields(dataSet, options), std::back_inserter(FFields));
    }

    ~TRowScan()
    {
        if (FWalking && FDataSet && FDataSet->GetActive())
            Guard([this] { FDataSet->SetRecNo(FStartRow + 1); });
    }

    Q_DISABLE_COPY_MOVE(TRowScan)

    bool WasCancelled() const { return FCancelled; }

    std::optional<qint64> FirstMatchFrom(qint64 first) { return Scan(first, NoEnd, TKeep::First); }

    /// Rows can only be read forwards, each time from the statement's start. Stretches that double in
    /// length find a near match at once and a far one at about twice the cost of reading up to it.
    std::optional<qint64> LastMatchBefore(qint64 end)
    {
        for (qint64 length = end == NoEnd ? NoEnd : PageRows; end > 0 && !FCancelled; length += std::min(length, end)) {
            const qint64 first = std::max<qint64>(0, end - length);
            if (const std::optional<qint64> match = Scan(first, end, TKeep::Last))
                return match;
            end = first;
        }
        return std::nullopt;
    }

    /// The cursor stays there.
    void MoveTo(qint64 row)
    {
        FDataSet->SetRecNo(row + 1);
        FStartRow = row;
    }

private:
    enum class TKeep { First, Last };

    struct TPageResult {
        int Rows = 0;
        std::optional<qint64> Match;
    };

    std::optional<qint64> Scan(qint64 first, qint64 end, TKeep keep)
    {
        std::optional<qint64> match;
        while (first < end) {
            const int count = static_cast<int>(std::min<qint64>(PageRows, end - first));
            const TPageResult page = FWalking ? WalkPage(first, count, keep) : ReadPage(first, count, keep);
            if (page.Match)
                match = page.Match;
            if (page.Rows == 0 || (match && keep == TKeep::First))
                break;
            first += page.Rows;
            if (!ReportProgress(page.Rows))
                return std::nullopt;
        }
        return match;
    }

    TPageResult ReadPage(qint64 first, int count, TKeep keep)
    {
        TPageResult result;
        for (const auto& record : FDataSet->ReadPage(first, count)) {
            if (!std::ranges::all_of(FFields, [&](const auto& field) { return record->GetFullData(*field); })) {
                FWalking.emplace(*FDataSet);
                return WalkPage(first, count, keep);
            }
            const auto textOf = [&](const TField& field, TTextForm form) { return field.TextIn(*record, form); };
            if (Test(textOf, first, result) && keep == TKeep::First)
                break;
        }
        return result;
    }

    TPageResult WalkPage(qint64 first, int count, TKeep keep)
    {
        TPageResult result;
        FDataSet->SetRecNo(first + 1);
        while (result.Rows < count && FDataSet->GetRecordIndex() == first + result.Rows) {
            if (Test(CurrentText, first, result) && keep == TKeep::First)
                break;
            FDataSet->Next();
        }
        return result;
    }

    /// Counts the page's next row, and notes it if it matches.
    template <class TextOf>
    bool Test(TextOf textOf, qint64 first, TPageResult& page) const
    {
        const qint64 row = first + page.Rows++;
        if (std::ranges::none_of(FFields, [&](const auto& field) { return FMatcher.Matches(*field, textOf); }))
            return false;
        page.Match = row;
        return true;
    }

    bool ReportProgress(int rows)
    {
        FOnProgress(FRowsSearched += rows, FCancelled);
        if (!FDataSet || !FDataSet->GetActive() || FFields.contains(nullptr))
            FCancelled = true;
        return !FCancelled;
    }

    QPointer<TDataSet> FDataSet;
    QList<QPointer<TField>> FFields;
    TTextMatcher FMatcher;
    TMethodOf<qint64, bool&> FOnProgress;
    qint64 FStartRow;
    qint64 FRowsSearched = 0;
    bool FCancelled = false;
    std::optional<TControlsDisabled> FWalking;
};

/// What is typed next is to correct what was found, and not another value of its record.
void FocusFoundField(TDataSet& dataSet, const TSearchOptions& options)
{
    const TTextMatcher matcher(options);
    const QList<TField*> fields = SearchedFields(dataSet, options);
    const auto found =
        std::ranges::find_if(fields, [&](TField* field) { return matcher.Matches(*field, CurrentText); });
    if (found != fields.end())
        dataSet.DataEvent(deFocusField, *found);
}

enum class TDirection { Forwards, Backwards };

TSearchOptions FromCursor(TSearchOptions options, TDirection direction)
{
    options.gbSearchFromCursor = true;
    options.gbSearchBackwards = direction == TDirection::Backwards;
    return options;
}

} // namespace

QList<TField*> SearchableFields(const TDataSet& dataSet)
{
    QList<TField*> fields;
    for (TField* field : dataSet.GetFields()) {
        if (field->GetVisible() && field->GetFieldName() != RowIndexFieldName)
            fields.append(field);
    }
    return fields;
}

TSearchResult TDataSearch::Search(TDataSet& dataSet)
{
    return Search(dataSet, SearchOptions);
}

TSearchResult TDataSearch::SearchNext(TDataSet& dataSet)
{
    return Search(dataSet, FromCursor(SearchOptions, TDirection::Forwards));
}

TSearchResult TDataSearch::SearchPrev(TDataSet& dataSet)
{
    return Search(dataSet, FromCursor(SearchOptions, TDirection::Backwards));
}

TSearchResult TDataSearch::Search(TDataSet& dataSet, const TSearchOptions& options) const
{
    dataSet.CheckBrowseMode();
    if (options.gsSearchText.isEmpty())
        return TSearchResult::NotFound;
    TRowScan scan(dataSet, options, OnProgress);
    const qint64 cursor = dataSet.GetRecordIndex();
    std::optional<qint64> match;
    if (!options.gbSearchBackwards)
        match = scan.FirstMatchFrom(options.gbSearchFromCursor ? cursor + 1 : 0);
    else if (options.gbSearchFromCursor)
        match = scan.LastMatchBefore(cursor);
    else
        match = scan.LastMatchBefore(dataSet.ValidRecordCount() ? dataSet.GetRecordCount() : NoEnd);
    if (!match)
        return scan.WasCancelled() ? TSearchResult::Cancelled : TSearchResult::NotFound;
    scan.MoveTo(*match);
    return TSearchResult::Found;
}

TSearchResult RunDataSearch(TDataSearch& search, TSearchResult (TDataSearch::*kind)(TDataSet&), TDataSet& dataSet)
{
    constexpr int BreathMilliseconds = 50;
    QElapsedTimer sinceBreath;
    sinceBreath.start();
    search.OnProgress = [&](qint64 rows, bool& cancel) {
        if (!sinceBreath.hasExpired(BreathMilliseconds))
            return;
        GetProgress().DoProgress(Localize("Searching, Esc stops. Records:"), rows, 0);
        cancel = ProcessMessagesAndCheckEscape();
        sinceBreath.restart();
    };
    const auto detach = qScopeGuard([&] { search.OnProgress = nullptr; });
    const TSearchResult result = (search.*kind)(dataSet);
    if (result == TSearchResult::Found)
        FocusFoundField(dataSet, search.SearchOptions);
    if (result == TSearchResult::NotFound)
        ShowMessageDlg(Localize("Text not found"), mtWarning);
    return result;
}
