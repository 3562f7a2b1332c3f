#include "platform/data/DataSetTableModel.h"

#include "platform/rtl/Guard.h"

#include <QScopedValueRollback>

#include <limits>

namespace {

using namespace std::chrono_literals;

constexpr auto RetryRefusedLoadAfter = 250ms;

bool IsEditableAsText(const TField& field, const TRecordBuffer& record)
{
    return !BinaryFieldTypes.Contains(field.GetDataType()) && record.GetFullData(field);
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
    ConnectGuarded(&FUpdateTimer, &QTimer::timeout, this, [this] { UpdateRows(); });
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
        FPages.clear();
        UpdateRows();
        UpdateCurrentRow();
        break;
    case deDataSetScroll:
        UpdateRowCount();
        UpdateCurrentRow();
        break;
    case deRecordChange: RowsChanged(FCurrentRow, FCurrentRow); break;
    default: break;
    }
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
    const qint64 count = dataSet->GetRecordCount() + (dataSet->GetState() == dsInsert ? 1 : 0);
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
    const int row = dataSet && dataSet->GetRecordIndex() < FRowCount ? int(dataSet->GetRecordIndex()) : -1;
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

    const bool followsNewRow = dataSet->GetState() == dsInsert && row > dataSet->GetRecordIndex();
    const int index = followsNewRow ? row - 1 : row;
    const size_t place = index % PageSize;
    const TPage* page = FindPage(*dataSet, index - qint64(place));
    return page && place < page->Records.size() ? page->Records[place].get() : nullptr;
}

const TDataSetTableModel::TPage* TDataSetTableModel::FindPage(TDataSet& dataSet, qint64 first) const
{
    if (const auto page = std::ranges::find(FPages, first, &TPage::First); page != FPages.end()) {
        FPages.splice(FPages.begin(), FPages, page);
        return &*page;
    }
    if (dataSet.ControlsDisabled())
        return nullptr;

    TRecordPage records;
    try {
        records = dataSet.ReadPage(first, PageSize);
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
    FPages.push_front({first, std::move(records)});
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
    case Qt::EditRole: return field->TextIn(*record, TTextForm::Edit);
    case Qt::TextAlignmentRole: return int(Qt::AlignVCenter | (field->IsNumber() ? Qt::AlignRight : Qt::AlignLeft));
    case IsNullRole: return !record->GetHasData(*field);
    case IsFetchedRole: return record->GetFullData(*field);
    case IsSuspiciousRole: return record->IsSuspicious(*field);
    default: return {};
    }
}

/// Ending an edit on the way can move rows; then `row` no longer is what the caller saw, and the answer is no.
bool TDataSetTableModel::GoToRow(int row)
{
    TDataSet* dataSet = GetOpenDataSet();
    if (!dataSet || row < 0 || row >= FRowCount)
        return false;
    if (row != dataSet->GetRecordIndex() && dataSet->IsEditing()) {
        const int rowCount = FRowCount;
        const qint64 editedRow = dataSet->GetRecordIndex();
        dataSet->CheckBrowseMode();
        if (FRowCount != rowCount || dataSet->GetRecordIndex() != editedRow)
            return false;
    }
    dataSet->SetRecNo(row + qint64{1});
    return dataSet->GetRecordIndex() == row;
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
    if (parent.isValid() || count < 1 || count > FRowCount - row)
        return false;
    return GuardOr(false, [&] {
        for (int i = 0; i < count; ++i) {
            if (!GoToRow(row))
                return false;
            GetOpenDataSet()->Delete();
        }
        return true;
    });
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
