#include "lumbra/core/dataset/DataSet.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/dataset/Expr.h"
#include "lumbra/core/dataset/Like.h"
#include "platform/rtl/Guard.h"

std::unique_ptr<TDLExpr> TDLDataSet::CreateFilterEvaluator()
{
    auto evaluator = std::make_unique<TDLExpr>();
    evaluator->OnGetIdentifier = [this](const QString& identifier, QVariant& value) {
        value = GetFilterIdentifierValue(identifier);
    };
    evaluator->OnCustomLike = [this](const QVariant& source, const QVariant& pattern, bool& matches) {
        matches = DoCustomLike(source, pattern);
    };
    return evaluator;
}

QVariant TDLDataSet::GetFilterIdentifierValue(const QString& identifier)
{
    TField*& field = FFilterFields[identifier];
    if (!field)
        field = &FieldByName(UnquoteIdentifier(identifier));
    QVariant value = field->GetAsVariant();
    // What the field cannot read seems to be zero, or loses its fraction in a field for whole numbers. It is shown, and
    // so is looked for, as it is stored. Asking for every value would slow the filter down.
    const TVarType kind = VarType(value);
    const TFieldType type = field->GetDataType();
    const bool mayBeUnread = kind == TVarType::Float || kind == TVarType::DateTime
                                 ? VarToDouble(value) == 0
                                 : field->IsNumber() || type == ftBoolean || type == ftGuid;
    const TDLRecData* record = mayBeUnread ? GetActiveRecData() : nullptr;
    if (record && record->IsSuspicious(*field))
        return record->GetStoredText(*field).value_or(VarToStr(value));
    return value;
}

bool TDLDataSet::DoCustomLike(const QVariant& source, const QVariant& pattern)
{
    return MatchLikePattern(VarToStr(source), VarToStr(pattern));
}

QString TDLDataSet::GetFilterDateFormat() const
{
    return FExpr->GetDateFormat();
}

void TDLDataSet::SetFilterDateFormat(const QString& format)
{
    FExpr->SetDateFormat(format);
}

void TDLDataSet::SetFilter(const QString& filter)
{
    if (filter != FFilter)
        ChangeFilter(filter, FFiltered, FFilterOptions);
}

void TDLDataSet::SetFiltered(bool filtered)
{
    if (filtered != FFiltered)
        ChangeFilter(FFilter, filtered, FFilterOptions);
}

void TDLDataSet::SetFilterOptions(TFilterOptions options)
{
    if (options != FFilterOptions)
        ChangeFilter(FFilter, FFiltered, options);
}

void TDLDataSet::ChangeFilter(QString filter, bool filtered, TFilterOptions options)
{
    const auto swapFilter = [&] {
        std::swap(FFilter, filter);
        std::swap(FFiltered, filtered);
        std::swap(FFilterOptions, options);
        Uninitialize();
    };
    if (!GetActive() || !(filtered || FFiltered))
        return swapFilter();

    CheckBrowseMode();
    const TControlsDisabled disabled(*this);
    swapFilter();
    try {
        Reload();
    } catch (...) {
        swapFilter();
        Guard([this] { Reload(); });
        throw;
    }
    // A search that was stopped before its first row would start again.
    if (!IsEmpty() || ValidRecordCount())
        First();
}

void TDLDataSet::ApplyFilter()
{
    FKeptRecords.clear();
    FEvaluatesFilter = FFiltered && !FFilter.isEmpty() && !GetServerFilter();
    if (!FEvaluatesFilter && !(FFiltered && OnFilterRecord)) {
        FAccepted.reset();
        return;
    }
    if (FEvaluatesFilter) {
        FExpr->SetExpression(FFilter);
        FExpr->SetCaseInsensitive(FFilterOptions.testFlag(foCaseInsensitive));
        FExpr->CheckSyntax();
        FExpr->CheckGrouping();
    }
    FAccepted = FindAccepted(GetFieldsOfFilter(), [this](TDLRecData& record) { return FilterRecord(record); });
}

QList<TField*> TDLDataSet::GetFieldsOfFilter() const
{
    // Handlers may read any field.
    if (OnFilterRecord || OnCalcFields)
        return {GetFields().begin(), GetFields().end()};
    QList<TField*> fields;
    for (const QString& identifier : FExpr->GetIdentifiers()) {
        if (TField* field = FindField(UnquoteIdentifier(identifier)); field && !fields.contains(field))
            fields.append(field);
    }
    return fields;
}

std::vector<qint64> TDLDataSet::FindAccepted(const QList<TField*>&, const TRecordTest& accepts)
{
    if (!ValidRecordCount())
        CalcRecordCount();
    std::vector<qint64> accepted;
    const std::unique_ptr<TDLRecData> record = CreateRecData();
    for (qint64 position = 0; const TDLRecData* stored = GetStoredRecord(position); ++position) {
        record->Assign(*stored);
        if (accepts(*record))
            accepted.push_back(position);
    }
    return accepted;
}

bool TDLDataSet::FilterRecord(TDLRecData& record)
{
    CalculateFields(record);
    const TTempState state(*this, dsFilter, record);
    bool accept = !FEvaluatesFilter || VarSameValue(FExpr->Execute(), true);
    if (OnFilterRecord)
        OnFilterRecord(this, accept);
    return accept;
}

bool TDLDataSet::IsOnShow(TDLRecData& record)
{
    return FilterRecord(record) ||
           std::ranges::any_of(FKeptRecords, [&](const TRecordKey& key) { return key.Matches(record); });
}

qint64 TDLDataSet::GetFilteredCount() const
{
    return FAccepted ? std::ssize(*FAccepted) : GetUnfilteredCount();
}

qint64 TDLDataSet::GetFilteredRecNo() const
{
    if (!FAccepted)
        return GetUnfilteredRecNo();
    const TDLRecData* record = GetActiveRecData();
    return record ? record->GetIndex() : -1;
}

/// The index behind the last row stands for the end of the store.
qint64 TDLDataSet::ToPosition(qint64 index) const
{
    if (!FAccepted || index < 0)
        return index;
    return index < std::ssize(*FAccepted) ? (*FAccepted)[index] : GetUnfilteredCount();
}

qint64 TDLDataSet::CountAcceptedBefore(qint64 position) const
{
    return FAccepted ? std::ranges::lower_bound(*FAccepted, position) - FAccepted->begin() : position;
}

std::optional<qint64> TDLDataSet::ToIndex(qint64 position) const
{
    const qint64 index = CountAcceptedBefore(position);
    return ToPosition(index) == position ? std::optional(index) : std::nullopt;
}

/// Leads to the entries behind that position, which need not be listed itself.
std::vector<qint64>::iterator TDLDataSet::EraseAccepted(qint64 position)
{
    const auto place = std::ranges::lower_bound(*FAccepted, position);
    return place != FAccepted->end() && *place == position ? FAccepted->erase(place) : place;
}

/// After the list has been renewed under the cursor. What is posted or deleted next would otherwise be taken for
/// another row.
void TDLDataSet::NumberCurrentRow(const TBookmark& current)
{
    const std::optional<qint64> position = current.isEmpty() ? std::nullopt : FRecs->GetBookmarkIndex(current);
    if (position)
        CurrentRowRenumbered(CountAcceptedBefore(*position));
}
