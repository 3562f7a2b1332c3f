#include "platform/data/DataSetTableModel.h"

#include "platform/data/BriefReading.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

#include <limits>

namespace {

using namespace std::chrono_literals;

constexpr auto RetryRefusedLoadAfter = 250ms;
constexpr auto ResumeReadAfter = 1ms;

bool IsEditableAsText(const TField& field, const TRecordBuffer& record)
{
    return !BinaryFieldTypes.Contains(field.GetDataType()) && !field.IsBinaryIn(record);
}

/// Behind a record that is being inserted, the rows are one ahead of the stored records.
qint64 StoredIndex(const TDataSet& dataSet, int row)
{
    return dataSet.GetState() == dsInsert && row > dataSet.GetRecordIndex() ? row - 1 : row;
}

[[noreturn]] void FailRecordGone()
{
    throw EBookmarkError(Localize("Record not found"));
}

} // namespace

class TDataSetTableModel::TLink : public TDataLink {
public:
    explicit TLink(TDataSetTableModel& model) : FModel(model) {}

protected:
    void ActiveChanged() override { FModel.DataEvent(deLayoutChange); }
    void DataEvent(TDataEvent event, TField*) override { FModel.DataEvent(event); }

private:
    TDataSetTableModel& FModel;
};

TDataSetTableModel::TDataSetTableModel(QObject* parent)
    : QAbstractTableModel(parent), FLink(std::make_unique<TLink>(*this))
{
    FUpdateTimer.setSingleShot(true);
    ConnectGuarded(&FUpdateTimer, &QTimer::timeout, this, [this] {
        ReadLongPage();
        UpdateRows();
    });
}

TDataSetTableModel::~TDataSetTableModel() = default;

TDataSource* TDataSetTableModel::GetDataSource() const
{
    return FLink->GetDataSource();
}

void TDataSetTableModel::SetDataSource(TDataSource* dataSource)
{
    FLink->SetDataSource(dataSource);
}

TDataSet* TDataSetTableModel::GetOpenDataSet() const
{
    TDataSet* dataSet = FLink->GetActive() ? FLink->GetDataSet() : nullptr;
    return dataSet && dataSet->GetActive() ? dataSet : nullptr;
}

void TDataSetTableModel::DataEvent(TDataEvent event)
{
    switch (event) {
    case deReleaseRecords: FPages.clear(); break;
    case deLayoutChange: UpdateColumns(); [[fallthrough]];
    case deDataSetChange:
        DropPages();
        UpdateCurrentRow();
        break;
    case deDataSetScroll:
        DropCutPage();
        UpdateRowCount();
        UpdateCurrentRow();
        break;
    case deRecordChange: RowsChanged(FCurrentRow, FCurrentRow); break;
    default: break;
    }
}

/// The cursor has got to a row that its page lacks, because reading that was stopped.
void TDataSetTableModel::DropCutPage()
{
    const TDataSet* dataSet = GetOpenDataSet();
    const qint64 index = dataSet ? dataSet->GetRecordIndex() : -1;
    FPages.remove_if([&](const TPage& page) { return page.Covers(index) && !page.Find(index); });
}

void TDataSetTableModel::DropPages()
{
    FPages.clear();
    FLongReadIndex.reset();
    UpdateRows();
}

void TDataSetTableModel::UpdateColumns()
{
    FPages.clear();
    QList<QPointer<TField>> columns;
    if (const TDataSet* dataSet = GetOpenDataSet())
        for (TField* field : dataSet->GetFields())
            if (field->GetVisible())
                columns.append(field);

    // A refresh makes the same columns anew: the view then keeps its widths and its place.
    if (columns.size() == FColumns.size()) {
        FColumns = columns;
        if (!columns.isEmpty())
            Q_EMIT headerDataChanged(Qt::Horizontal, 0, columnCount() - 1);
        return;
    }
    const int rowCount = CountRows();
    beginResetModel();
    FColumns = columns;
    FRowCount = rowCount;
    FCurrentRow = -1;
    endResetModel();
}

int TDataSetTableModel::CountRows() const
{
    const TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet)
        return 0;
    // Others may have changed the number of rows since, but a new last one stays the last, or it would be out of reach.
    const bool isNew = dataSet->GetState() == dsInsert;
    const bool isLast = isNew && dataSet->GetActiveRecord()->GetBookmarkFlag() == bfEOF;
    const qint64 count = isLast ? dataSet->GetRecordIndex() + 1 : dataSet->GetRecordCount() + (isNew ? 1 : 0);
    return int(std::min<qint64>(count, std::numeric_limits<int>::max()));
}

/// Events do not say where rows came or went: to the view they do so at the end, and all others change.
void TDataSetTableModel::UpdateRowCount()
{
    const int count = CountRows();
    if (count > FRowCount) {
        beginInsertRows({}, FRowCount, count - 1);
        FRowCount = count;
        endInsertRows();
    } else if (count < FRowCount) {
        const QScopedValueRollback removing(FRemovingRows, true);
        beginRemoveRows({}, count, FRowCount - 1);
        FRowCount = count;
        endRemoveRows();
    }
}

void TDataSetTableModel::UpdateRows()
{
    if (const TDataSet* dataSet = FLink->GetDataSet(); dataSet && dataSet->ControlsDisabled())
        return;
    UpdateRowCount();
    RowsChanged(0, FRowCount - 1);
}

void TDataSetTableModel::RowsChanged(int first, int last)
{
    const QModelIndex topLeft = index(first, 0);
    const QModelIndex bottomRight = index(last, columnCount() - 1);
    if (topLeft.isValid() && bottomRight.isValid())
        Q_EMIT dataChanged(topLeft, bottomRight);
}

void TDataSetTableModel::UpdateCurrentRow()
{
    const TDataSet* dataSet = GetOpenDataSet();
    const bool isOnShow = dataSet && dataSet->IsRowChosen() && dataSet->GetRecordIndex() < FRowCount;
    const int row = isOnShow ? int(dataSet->GetRecordIndex()) : -1;
    if (std::exchange(FCurrentRow, row) != row)
        Q_EMIT CurrentRowChanged(row);
}

const TRecordBuffer* TDataSetTableModel::GetRecord(int row) const
{
    TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet || row < 0 || row >= FRowCount)
        return nullptr;
    if (row == dataSet->GetRecordIndex())
        return dataSet->GetActiveRecord();

    const qint64 index = StoredIndex(*dataSet, row);
    const TPage* page = FindPage(*dataSet, index);
    return page ? page->Find(index) : nullptr;
}

TBookmark TDataSetTableModel::GetBookmark(int row) const
{
    const TRecordBuffer* record = GetRecord(row);
    if (!record)
        return {};
    const TDataSet& dataSet = *GetOpenDataSet();
    return row == dataSet.GetRecordIndex() ? dataSet.GetBookmark() : record->GetBookmark();
}

QList<TBookmark> TDataSetTableModel::GetBookmarks(int first, int count) const
{
    QList<TBookmark> bookmarks;
    VisitRecords(first, count, [&](const TRecordBuffer& record) { bookmarks.append(record.GetBookmark()); });
    return bookmarks;
}

void TDataSetTableModel::VisitRecords(int first, int count,
                                      const std::function<void(const TRecordBuffer&)>& visit) const
{
    TDataSet* dataSet = GetOpenDataSet();
    TPage aside{};
    for (int row = first; dataSet && row - first < count; ++row) {
        if (row == dataSet->GetRecordIndex()) {
            if (const TRecordBuffer* record = dataSet->GetState() == dsInsert ? nullptr : dataSet->GetOldRecord())
                visit(*record);
            continue;
        }
        const qint64 index = StoredIndex(*dataSet, row);
        const TPage* page = FindCachedPage(index);
        if (!page && !aside.Covers(index)) {
            aside = PageAround(*dataSet, index);
            aside.Records = dataSet->ReadPage(aside.First, aside.Size);
        }
        const TRecordBuffer* record = (page ? *page : aside).Find(index);
        if (!record)
            break;
        visit(*record);
    }
}

const TRecordBuffer* TDataSetTableModel::TPage::Find(qint64 index) const
{
    return index - First < std::ssize(Records) ? Records[size_t(index - First)].get() : nullptr;
}

/// Without its records. It overlaps no cached page, which may be older: a row must mean one record.
TDataSetTableModel::TPage TDataSetTableModel::PageAround(const TDataSet& dataSet, qint64 index) const
{
    const qint64 size = std::clamp<qint64>(dataSet.GetPageLimit(), 1, PageSize);
    qint64 first = index - index % size;
    qint64 end = first + size;
    for (const TPage& page : FPages) {
        if (page.First > index)
            end = std::min(end, page.First);
        else
            first = std::max(first, page.First + page.Size);
    }
    return {first, int(end - first), {}};
}

const TDataSetTableModel::TPage* TDataSetTableModel::FindCachedPage(qint64 index) const
{
    const auto page = std::ranges::find_if(FPages, [&](const TPage& cached) { return cached.Covers(index); });
    if (page == FPages.end())
        return nullptr;
    FPages.splice(FPages.begin(), FPages, page);
    return &*page;
}

const TDataSetTableModel::TPage* TDataSetTableModel::FindPage(TDataSet& dataSet, qint64 index) const
{
    // Each cell on show would otherwise take its own time, before the window gets its turn.
    const bool isPostponed = FUpdateTimer.isActive() && FUpdateTimer.intervalAsDuration() == ResumeReadAfter;
    if (const TPage* page = FindCachedPage(index); page || isPostponed || FLongReadIndex || dataSet.ControlsDisabled())
        return page;
    const TBriefReading brief;
    return ReadPageAround(dataSet, index);
}

void TDataSetTableModel::ReadLongPage()
{
    if (!FLongReadIndex)
        return;
    const auto done = qScopeGuard([this] { FLongReadIndex.reset(); });
    if (TDataSet* dataSet = GetOpenDataSet(); dataSet && !dataSet->ControlsDisabled())
        OnLongRead([&] { ReadPageAround(*dataSet, *FLongReadIndex); });
}

const TDataSetTableModel::TPage* TDataSetTableModel::ReadPageAround(TDataSet& dataSet, qint64 index) const
{
    TPage page = PageAround(dataSet, index);
    try {
        page.Records = dataSet.ReadPage(page.First, page.Size);
    } catch (const EReadTakesLong&) {
        FLongReadIndex = index;
        FUpdateTimer.start(ResumeReadAfter);
        return nullptr;
    } catch (const EReadPostponed&) {
        FUpdateTimer.start(ResumeReadAfter);
        return nullptr;
    } catch (const ELoadRefused&) {
        FUpdateTimer.start(RetryRefusedLoadAfter);
        return nullptr;
    } catch (...) {
        HandleException(); // the page stays empty, so that the failure is reported once and not for each cell
    }
    if (CountRows() != FRowCount)
        FUpdateTimer.start(0ms);
    if (FPages.size() == MaxPages)
        FPages.pop_back();
    FPages.push_front(std::move(page));
    return &FPages.front();
}

int TDataSetTableModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : FRowCount;
}

int TDataSetTableModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(FColumns.size());
}

QVariant TDataSetTableModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole && GetField(section))
        return GetField(section)->GetDisplayLabel();
    return QAbstractTableModel::headerData(section, orientation, role);
}

Qt::ItemFlags TDataSetTableModel::flags(const QModelIndex& index) const
{
    const bool editable = GuardOr(false, [&] {
        const TRecordBuffer* record = GetRecord(index.row());
        const TField* field = GetField(index.column());
        return record && field && field->GetCanModify() && IsEditableAsText(*field, *record);
    });
    return QAbstractTableModel::flags(index).setFlag(Qt::ItemIsEditable, editable);
}

QVariant TDataSetTableModel::data(const QModelIndex& index, int role) const
{
    return GuardOr(QVariant(), [&] { return GetCellData(index, role); });
}

QVariant TDataSetTableModel::GetCellData(const QModelIndex& index, int role) const
{
    const TRecordBuffer* record = GetRecord(index.row());
    const TField* field = GetField(index.column());
    if (!record || !field)
        return {};
    switch (role) {
    case Qt::DisplayRole: return field->TextIn(*record, TTextForm::Display);
    case Qt::EditRole: return field->EditedTextIn(*record);
    case Qt::TextAlignmentRole: return int(Qt::AlignVCenter | (field->IsNumber() ? Qt::AlignRight : Qt::AlignLeft));
    case IsNullRole: return !record->GetHasData(*field);
    case IsFetchedRole: return record->GetFullData(*field);
    case IsSuspiciousRole: return record->IsSuspicious(*field);
    default: return {};
    }
}

bool TDataSetTableModel::GoToRow(int row)
{
    const TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet || row < 0 || row >= FRowCount)
        return false;
    if (row == dataSet->GetRecordIndex())
        return true;
    const TBookmark bookmark = GetBookmark(row);
    if (bookmark.isEmpty())
        return false;
    GoToRecord(bookmark);
    // The pages are older than what the dataset knows.
    if (dataSet->GetRecordIndex() != row)
        DropPages();
    return true;
}

void TDataSetTableModel::GoToRecord(const TBookmark& bookmark)
{
    if (GetOpenDataSet()->TryGotoBookmark(bookmark))
        return;
    DropPages();
    FailRecordGone();
}

bool TDataSetTableModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::EditRole || !flags(index).testFlag(Qt::ItemIsEditable))
        return false;
    // An editor hands its text back even when nothing was typed, which must not turn Null into "".
    if (VarType(value) == TVarType::String && value == data(index, Qt::EditRole))
        return true;
    return GuardOr(false, [&] {
        if (!GoToRow(index.row()) || !FLink->Edit())
            return false;
        GetField(index.column())->SetAsVariant(value);
        return true;
    });
}

bool TDataSetTableModel::insertRows(int row, int count, const QModelIndex& parent)
{
    return GuardOr(false, [&] {
        TDataSet* dataSet = GetOpenDataSet();
        const bool appends = row == FRowCount;
        if (!dataSet || parent.isValid() || count != 1 || (!appends && !GoToRow(row)))
            return false;
        if (appends)
            dataSet->Append();
        else
            dataSet->Insert();
        return true;
    });
}

bool TDataSetTableModel::removeRows(int row, int count, const QModelIndex& parent)
{
    if (parent.isValid() || row < 0 || count < 1 || count > FRowCount - row)
        return false;
    return GuardOr(false, [&] {
        TDataSet* dataSet = GetOpenDataSet();
        if (!dataSet)
            return false;
        const QList<TBookmark> bookmarks = GetBookmarks(row, count);
        if (dataSet->GetRecordIndex() >= row && dataSet->GetRecordIndex() - row < count)
            dataSet->Cancel();
        DeleteRecords(bookmarks);
        return true;
    });
}

/// None is deleted unless all are still there. One that then goes with another, as a child does, is no failure.
void TDataSetTableModel::DeleteRecords(const QList<TBookmark>& bookmarks)
{
    TDataSet& dataSet = *GetOpenDataSet();
    for (const TBookmark& bookmark : bookmarks) {
        GoToRecord(bookmark);
        if (!dataSet.RecordStillExists())
            FailRecordGone();
    }
    for (const TBookmark& bookmark : bookmarks)
        if (dataSet.TryGotoBookmark(bookmark))
            dataSet.Delete();
}

bool TDataSetTableModel::submit()
{
    return GuardOr(false, [this] {
        // Views submit whenever their current row changes, also when it merely follows a new or removed one.
        if (TDataSet* dataSet = GetOpenDataSet(); dataSet && dataSet->GetModified() && !FRemovingRows)
            dataSet->Post();
        return true;
    });
}

void TDataSetTableModel::revert()
{
    Guard([this] {
        if (TDataSet* dataSet = GetOpenDataSet())
            dataSet->Cancel();
    });
}
