#pragma once

#include "platform/data/FieldDefs.h"
#include "platform/data/Fields.h"
#include "platform/data/RecordBuffer.h"
#include "platform/data/RecordKey.h"
#include "platform/data/RecordWindow.h"
#include "platform/rtl/Component.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Method.h"

#include <QPointer>

#include <limits>
#include <optional>

class TDataSet;
class TDataSource;

enum TDataSetState {
    dsInactive,
    dsBrowse,
    dsEdit,
    dsInsert,
    dsSetKey,
    dsCalcFields,
    dsFilter,
    dsNewValue,
    dsOldValue,
    dsCurValue,
    dsInternalCalc,
};

/// What a dataset tells its data links. While controls are disabled they hear only the last two.
enum TDataEvent {
    deRecordChange,        ///< a value of the current record changed (the field is passed), or any of them
    deDataSetChange,       ///< rows came, went or changed
    deDataSetScroll,       ///< the cursor moved and nothing else
    deLayoutChange,        ///< fields came, went, moved or look different
    deUpdateRecord,        ///< editors should write what has been typed into them
    deUpdateState,         ///< opened, closed, began or ended editing
    deCheckBrowseMode,     ///< the cursor is about to move: details should post
    deFocusField,          ///< the user is led to the current record, and to a field of it if one is passed
    dePropertyChange,      ///< something that defines the dataset changed
    deDisabledStateChange, ///< controls were disabled or enabled
    deReleaseRecords,      ///< closing: pages read earlier become unreadable and fields may be destroyed
};

namespace DataSetEnums {
Q_NAMESPACE

enum TFilterOption { foCaseInsensitive = 1 };
Q_DECLARE_FLAGS(TFilterOptions, TFilterOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TFilterOptions)
Q_FLAG_NS(TFilterOptions)

} // namespace DataSetEnums

using DataSetEnums::TFilterOptions;
using enum DataSetEnums::TFilterOption;

enum TResyncMode { rmKeepPlace, rmCenter };

/// What an error handler wants done: pass the error on, give up silently (EAbort), or try again.
enum TDataAction { daFail, daAbort, daRetry };

using TDataSetNotifyEvent = TMethodOf<TDataSet*>;
using TDataSetErrorEvent = TMethodOf<TDataSet*, const Exception&, TDataAction&>;
using TFilterRecordEvent = TMethodOf<TDataSet*, bool&>;

/// A bookmark names no record of the dataset.
class EBookmarkError : public EDatabaseError {
public:
    using EDatabaseError::EDatabaseError;
};

/// Rows cannot be read at this moment (their source is busy or locked) but may be later. The dataset
/// stays open and where it was.
class ELoadRefused : public EDatabaseError {
public:
    using EDatabaseError::EDatabaseError;
};

/// Rows with named fields and one cursor, through which they are read and edited.
/// A descendant supplies the rows by their index, counted from 0; states, events, the window of buffers
/// and the links to controls are kept here. Main thread. Failures are exceptions, and a post that fails
/// leaves the record in editing with all that was entered. A post or delete that was stored does not fail
/// when the rows cannot be read after it: that goes to the program's exception handler, and the dataset has
/// no current record until Resync or a move. A descendant's destructor calls Shutdown.
class TDataSet : public TComponent {
    Q_OBJECT
    Q_PROPERTY(bool Active READ GetActive WRITE SetActive)
    Q_PROPERTY(bool AutoCalcFields READ GetAutoCalcFields WRITE SetAutoCalcFields)
    Q_PROPERTY(TDataSetNotifyEvent BeforeOpen MEMBER BeforeOpen)
    Q_PROPERTY(TDataSetNotifyEvent AfterOpen MEMBER AfterOpen)
    Q_PROPERTY(TDataSetNotifyEvent BeforeClose MEMBER BeforeClose)
    Q_PROPERTY(TDataSetNotifyEvent AfterClose MEMBER AfterClose)
    Q_PROPERTY(TDataSetNotifyEvent BeforeInsert MEMBER BeforeInsert)
    Q_PROPERTY(TDataSetNotifyEvent AfterInsert MEMBER AfterInsert)
    Q_PROPERTY(TDataSetNotifyEvent BeforeEdit MEMBER BeforeEdit)
    Q_PROPERTY(TDataSetNotifyEvent AfterEdit MEMBER AfterEdit)
    Q_PROPERTY(TDataSetNotifyEvent BeforePost MEMBER BeforePost)
    Q_PROPERTY(TDataSetNotifyEvent AfterPost MEMBER AfterPost)
    Q_PROPERTY(TDataSetNotifyEvent BeforeCancel MEMBER BeforeCancel)
    Q_PROPERTY(TDataSetNotifyEvent AfterCancel MEMBER AfterCancel)
    Q_PROPERTY(TDataSetNotifyEvent BeforeDelete MEMBER BeforeDelete)
    Q_PROPERTY(TDataSetNotifyEvent AfterDelete MEMBER AfterDelete)
    Q_PROPERTY(TDataSetNotifyEvent BeforeScroll MEMBER BeforeScroll)
    Q_PROPERTY(TDataSetNotifyEvent AfterScroll MEMBER AfterScroll)
    Q_PROPERTY(TDataSetNotifyEvent BeforeRefresh MEMBER BeforeRefresh)
    Q_PROPERTY(TDataSetNotifyEvent AfterRefresh MEMBER AfterRefresh)
    Q_PROPERTY(TDataSetNotifyEvent OnCalcFields MEMBER OnCalcFields)
    Q_PROPERTY(TDataSetNotifyEvent OnNewRecord MEMBER OnNewRecord)
public:
    explicit TDataSet(QObject* owner = nullptr);
    ~TDataSet() override;

    // Opening and state
    void Open() { SetActive(true); }
    void Close() { SetActive(false); }
    bool GetActive() const { return FState != dsInactive; }
    virtual void SetActive(bool active);
    TDataSetState GetState() const { return FTempRecord ? FTempState : FState; }
    bool IsEditing() const { return FState == dsEdit || FState == dsInsert; }
    void CheckActive() const;
    void CheckInactive() const;
    /// Ends an edit in progress: posts it when something was changed, else cancels it.
    void CheckBrowseMode();
    /// Reads the rows anew from where they come from.
    void Refresh();
    /// Runs a refresh, which may also open the dataset again. When the current record is gone after it, nobody has
    /// chosen the one in its place, and what is typed next is not meant for that: see IsRowChosen.
    void RefreshKeepingChoice(const std::function<void()>& refresh);
    /// The same for one that the user has not asked for.
    void RefreshUnasked(const std::function<void()>& refresh);
    bool IsRefreshedUnasked() const { return FRefreshedUnasked; }
    /// False where the cursor stands on a record that the user has not gone to: controls show none as the current one,
    /// until the next move or ChooseRow.
    bool IsRowChosen() const { return FUnchosenReason.isEmpty(); }
    /// Raises there, as Edit does.
    void CheckRowIsChosen() const;
    void LoseChoice(const QString& reason) { SetUnchosenReason(reason); }
    /// The user means the current record.
    void ChooseRow() { SetUnchosenReason({}); }
    /// He means none.
    void ChooseNone();
    /// Another number once the rows are no longer those that the user saw, but for what a refresh brings: after an
    /// opening, an insert, a post, a deletion, another filter or another order.
    qint64 GetArrangement() const { return FArrangement; }

    // Fields
    TFields& GetFields() { return FFields; }
    const TFields& GetFields() const { return FFields; }
    int GetFieldCount() const { return FFields.GetCount(); }
    TField* FindField(const QString& name) const { return FFields.FindField(name); }
    /// Raises EDatabaseError when there is none.
    TField& FieldByName(const QString& name) const;
    /// The fields of a list separated by ";".
    virtual QList<TField*> GetFieldList(const QString& fieldNames) const;
    QVariantList GetFieldValues(const QString& fieldNames) const;
    /// The value of one field, or a QVariantList for several.
    QVariant FieldValues(const QString& fieldNames) const;
    /// Adds a field of the default class; it stays when the dataset closes, unless GetDefaultFields.
    TField& AddField(const QString& name, TFieldType type, int size = 0);
    /// The fields were made from the definitions at opening, and go when the dataset closes.
    bool GetDefaultFields() const { return FDefaultFields; }
    TFieldDefs& GetFieldDefs();
    /// Has a closed dataset describe its columns in GetFieldDefs.
    void UpdateFieldDefs();
    bool GetAutoCalcFields() const { return FAutoCalcFields; }
    void SetAutoCalcFields(bool value) { FAutoCalcFields = value; }

    // Moving; each first ends an edit in progress
    bool Bof() const { return FBof; }
    bool Eof() const { return FEof; }
    bool IsEmpty() const { return FWindow.GetCount() == 0; }
    void First();
    void Last();
    void Next() { MoveBy(1); }
    void Prior() { MoveBy(-1); }
    /// Answers the distance really gone. During an edit it counts the rows as they are on show, wherever the post puts
    /// the edited one.
    qint64 MoveBy(qint64 distance);
    /// Provisional, and then too high rather than too low, while ValidRecordCount is false.
    virtual qint64 GetRecordCount() const = 0;
    virtual bool ValidRecordCount() const { return true; }
    /// The current row counted from 0, also while it is being edited or inserted; -1 without one.
    qint64 GetRecordIndex() const { return FWindow.GetActiveIndex(); }
    /// The current row counted from 1.
    virtual qint64 GetRecNo() const { return GetRecordIndex() + 1; }
    /// Stays when there is no such row.
    void SetRecNo(qint64 recNo);
    /// Reads the current row and its neighbours anew, unless it is being edited, and tells the data links.
    void Resync(TResyncMode mode = rmKeepPlace);

    /// Moves to the first matching record, or stays. `keyValues` is one value or a QVariantList.
    bool Locate(const QString& keyFields, const QVariant& keyValues, TLocateOptions options = {});
    /// FieldValues of the matching record, on which the dataset stays, without scroll events; else Null.
    QVariant Lookup(const QString& keyFields, const QVariant& keyValues, const QString& resultFields);

    /// Empty when there is no current record, or it is being inserted.
    TBookmark GetBookmark() const;
    /// Whether that record is the current one.
    bool IsAt(const TBookmark& bookmark) const;
    /// Nothing for an empty bookmark; raises EBookmarkError when its record is gone.
    void GotoBookmark(const TBookmark& bookmark);
    /// Stays, and answers false, when the record is gone.
    bool TryGotoBookmark(const TBookmark& bookmark);
    bool BookmarkValid(const TBookmark& bookmark) { return IndexOf(bookmark).has_value(); }
    /// Where its record stands now; none when that is gone. The cursor stays.
    std::optional<qint64> IndexOf(const TBookmark& bookmark);
    /// Asks the source itself about the current record, which somebody else may have deleted.
    virtual bool RecordStillExists() { return true; }
    virtual int CompareBookmarks(const TBookmark& first, const TBookmark& second) const = 0;

    // Editing
    virtual bool GetCanModify() const { return true; }
    bool GetModified() const { return FModified; }
    /// Inserts when there is no record.
    void Edit();
    /// The new record goes before the current one.
    void Insert();
    void Append();
    void Post();
    void Cancel();
    /// As Cancel, for the user. Behind a new record none is chosen then: the next text would replace another one.
    void TakeBack();
    void Delete();
    /// Appends a record, has `fill` write its fields, and posts it; on failure nothing is left of it.
    void AppendFilled(const std::function<void()>& fill);
    /// The same with these values in the first fields.
    void AppendRecord(const QVariantList& values);
    /// Has editors write what has been typed into them.
    void UpdateRecord();

    // Records and values
    /// The record that the fields read and write: the current one, or the one being filtered or
    /// calculated. Null when there is none.
    TRecordBuffer* GetActiveRecord() const { return FTempRecord ? FTempRecord : FWindow.GetActive(); }
    /// That record as it was before the edit in progress; null while inserting.
    TRecordBuffer* GetOldRecord() const;
    /// A field's whole value in the active record, in the form that TRecordBuffer describes.
    virtual QVariant GetFieldData(const TField& field);
    void SetFieldData(TField& field, const QVariant& value);
    /// The value before the edit in progress.
    QVariant GetOldFieldData(const TField& field);
    /// Copies of up to `count` rows from index `first` on, as they are stored: a row being inserted is not
    /// among them. Moves neither the cursor nor what the dataset holds in memory, and fires no event.
    virtual TRecordPage ReadPage(qint64 first, int count);
    /// The most rows that one page should hold, as far as their size is known.
    virtual qint64 GetPageLimit() const { return std::numeric_limits<qint64>::max(); }

    // Controls
    /// Calls nest. Prefer TControlsDisabled.
    void DisableControls();
    void EnableControls();
    bool ControlsDisabled() const { return FDisableCount > 0; }
    void DataEvent(TDataEvent event, TField* field = nullptr);
    /// The source of this dataset's master, if it is a detail.
    virtual TDataSource* GetDataSource() const { return nullptr; }
    /// The number of record buffers: the most that any data link asks for.
    int GetBufferCount() const { return FWindow.GetCapacity(); }

    TDataSetNotifyEvent BeforeOpen, AfterOpen, BeforeClose, AfterClose;
    TDataSetNotifyEvent BeforeInsert, AfterInsert, BeforeEdit, AfterEdit;
    TDataSetNotifyEvent BeforePost, AfterPost, BeforeCancel, AfterCancel, BeforeDelete, AfterDelete;
    TDataSetNotifyEvent BeforeScroll, AfterScroll, BeforeRefresh, AfterRefresh;
    TDataSetNotifyEvent OnCalcFields, OnNewRecord;
    TDataSetErrorEvent OnEditError, OnPostError, OnDeleteError;

protected:
    /// While it lives the dataset is in a passing state (dsFilter, dsCalcFields …), the fields address
    /// `record` and data links hear of no change to it.
    class TTempState {
    public:
        TTempState(TDataSet& dataSet, TDataSetState state, TRecordBuffer& record);
        ~TTempState();
        Q_DISABLE_COPY_MOVE(TTempState)

    private:
        TDataSet& FDataSet;
        TDataSetState FFormerState;
        TRecordBuffer* FFormerRecord;
    };

    /// Prepares the rows. The dataset is not active yet; the first row is read afterwards.
    /// The base describes the columns, makes the default fields and binds the fields.
    virtual void InternalOpen();
    /// Runs when InternalOpen has returned, before the first row is read.
    virtual void CursorOpened() {}
    /// Also runs after an InternalOpen that failed half-way. Must not raise.
    virtual void InternalClose() = 0;
    /// Fills GetFieldDefs.
    virtual void InternalInitFieldDefs() = 0;
    virtual std::unique_ptr<TFieldDefs> CreateFieldDefs() const { return std::make_unique<TFieldDefs>(); }
    /// One field for each definition that is not hidden and whose type has a class.
    virtual void CreateFields();
    /// Runs before the fields are bound, whether or not they are default fields.
    virtual void AfterCreateFields() {}
    virtual TFieldClass GetFieldClass(TFieldType type) const { return GetDefaultFieldClass(type); }

    /// A new record, all Null.
    virtual std::unique_ptr<TRecordBuffer> AllocRecordBuffer() = 0;
    /// Fills the buffer, its bookmark included, with the row of that index; false when there is none.
    virtual bool GetRecord(TRecordBuffer& buffer, qint64 index) = 0;
    /// The cursor is about to go to the first row, where a walk over all of them begins.
    virtual void InternalFirst() {}
    /// The index of the last row, -1 without rows. It may take reading to the end.
    virtual qint64 InternalLast() { return GetRecordCount() - 1; }
    /// The index of the row that a bookmark names.
    virtual std::optional<qint64> FindBookmark(const TBookmark& bookmark) = 0;
    /// The index of the first row that matches; the cursor stays. The base reads row after row.
    virtual std::optional<qint64> FindRecord(const TRecordKey& key);

    /// The active record is about to be edited, or has just been made for inserting.
    virtual void InternalEdit() {}
    virtual void InternalInsert() {}
    /// Stores the active record as the row GetRecordIndex: in its place (dsEdit) or before it (dsInsert).
    /// Answers the index on which the cursor is to stand.
    virtual qint64 InternalPost() = 0;
    virtual void InternalDelete() = 0;
    virtual void InternalRefresh() {}

    // Each fires the event of its name.
    virtual void DoBeforeClose();
    virtual void DoAfterOpen();
    virtual void DoAfterPost();
    virtual void DoOnNewRecord();

    /// Closes without events, dropping an edit in progress.
    void Shutdown() noexcept;
    void SetState(TDataSetState state);
    /// Stays when the current record matches, else moves to the one that FindRecord names. No scroll events.
    bool LocateRecord(const TRecordKey& key);
    /// Makes that row the current one, without scroll events; false when there is none.
    bool MoveToRecord(qint64 index);
    /// Fills the calculated fields of a record that was read without the cursor.
    void CalculateFields(TRecordBuffer& record);
    /// Raises unless a field may be written now.
    void CheckFieldsWritable() const;
    /// To be called when the rows have got another order or another filter without being opened anew.
    void RowsRearranged() { ++FArrangement; }
    /// To be called when rows have got other indexes while the cursor moves: controls read them anew when it has
    /// arrived.
    void RowsRenumbered() { FRowsRenumbered = true; }
    /// To be called when the current row is still the same, but has another index.
    void CurrentRowRenumbered(qint64 index) { FWindow.Renumber(index); }
    /// To be called when a value of the active record was written past SetFieldData.
    void FieldChanged(TField& field);

private:
    friend class TDataLink;
    friend class TDataSource;

    void Fire(const TDataSetNotifyEvent& event)
    {
        if (event)
            event(this);
    }
    void FireBefore(const TDataSetNotifyEvent& event);
    void OpenCursor();
    void CloseCursor();
    void ReleaseCursor();
    bool ReadRecord(TRecordBuffer& buffer, qint64 index);
    void ReloadWindow(qint64 index, int slot);
    std::optional<TRecordPage> ReadWay(qint64 distance);
    qint64 GoAlong(const TRecordPage& way, qint64 distance);
    qint64 MoveFromHere(qint64 distance);
    void BeginScroll();
    void EndScroll();
    void ResetEnds();
    bool LocateValues(const QString& keyFields, const QVariant& keyValues, TLocateOptions options);
    void CheckCanModify() const;
    void BeginInsert(TBookmarkFlag place);
    void ResumeBrowsing(qint64 index);
    void CheckOperation(const std::function<void()>& operation, const TDataSetErrorEvent& onError);
    void UpdateBufferCount();

    TFields FFields{*this};
    std::unique_ptr<TFieldDefs> FFieldDefs;
    TRecordWindow FWindow;
    std::unique_ptr<TRecordBuffer> FOldBuffer;
    QList<QPointer<TDataSource>> FDataSources;

    TDataSetState FState = dsInactive;
    TDataSetState FTempState = dsInactive;
    TRecordBuffer* FTempRecord = nullptr;

    qint64 FUnreadIndex = 0; // where the cursor belongs while its row could not be read
    int FDisableCount = 0;
    TDataSetState FStateWhenDisabled = dsInactive;
    TDataEvent FEnableEvent = deDataSetChange;

    void SetUnchosenReason(const QString& reason);

    qint64 FArrangement = 0;
    bool FRefreshing = false;
    bool FRefreshedUnasked = false;
    /// Why the user cannot mean the current record; empty while he may.
    QString FUnchosenReason;
    bool FRowsRenumbered = false;
    bool FCursorOpen = false;
    bool FDefaultFields = false;
    bool FAutoCalcFields = true;
    bool FModified = false;
    bool FBof = true;
    bool FEof = true;
};

/// Keeps a dataset's controls disabled for a scope. What a control raises when it is enabled again goes
/// to the program's exception handler.
class TControlsDisabled {
public:
    explicit TControlsDisabled(TDataSet& dataSet);
    ~TControlsDisabled();
    Q_DISABLE_COPY_MOVE(TControlsDisabled)

private:
    QPointer<TDataSet> FDataSet;
};
