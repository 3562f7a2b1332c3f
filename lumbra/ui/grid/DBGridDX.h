#pragma once

#include "lumbra/sqlite/dataset/ShownRow.h"
#include "lumbra/ui/grid/DeleteRows.h"
#include "lumbra/ui/grid/GridColumn.h"
#include "lumbra/ui/grid/columns/FilterCriteria.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/data/DataSource.h"
#include "platform/ui/Control.h"
#include "platform/ui/grid/GridView.h"

#include <QMenu>

class TCellEditing;
class TCellHints;
class TCellPainter;
class TColumnSizer;
class TGridFilter;
class TGridSorting;
class TZentDBGridDX;
class TZentGridDBDataController;

/// While it lives, GetShownSelection of a grid answers what it did at first, whatever is read anew: for commands that
/// ask the user something before they write. Lives on the stack, and may outlive the grid.
class TSelectionHold {
public:
    explicit TSelectionHold(TZentDBGridDX& grid);
    ~TSelectionHold();
    Q_DISABLE_COPY_MOVE(TSelectionHold)

private:
    QPointer<TZentDBGridDX> FGrid;
};

/// A handler takes the key away by setting it to `Qt::Key_unknown`, and the character by setting it to 0.
using TGridKeyEvent = TMethodOf<QObject*, QKeyCombination&>;
using TGridKeyPressEvent = TMethodOf<QObject*, QChar&>;

/// Shows and edits the rows of a data source, however many there are, with one column for each visible field.
/// Its current row is the dataset's. It sorts and filters by telling the dataset, and is the sender of all its
/// events. Main thread only; what fails under the user's hands goes to the program's exception handler.
class TZentDBGridDX : public TControl<QWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(bool AlternateRowColor READ GetAlternateRowColor WRITE SetAlternateRowColor)
    Q_PROPERTY(TColor OddRowColor READ GetOddRowColor WRITE SetOddRowColor)
    Q_PROPERTY(TColor EvenRowColor READ GetEvenRowColor WRITE SetEvenRowColor)
    Q_PROPERTY(TDataSource* DataSource READ GetDataSource WRITE SetDataSource)
    Q_PROPERTY(bool DynamicColumns MEMBER DynamicColumns)
    Q_PROPERTY(bool ShowImages READ GetShowImages WRITE SetShowImages)
    Q_PROPERTY(bool EditBlobs MEMBER EditBlobs)
    Q_PROPERTY(bool AdjustColumnByText MEMBER AdjustColumnByText)
    Q_PROPERTY(QString OrderClause READ GetOrderClause)
    Q_PROPERTY(TFont* ProportionalFont READ GetProportionalFont WRITE SetProportionalFont)
    Q_PROPERTY(bool RecordEditorOnDblClick MEMBER RecordEditorOnDblClick)
    Q_PROPERTY(TField* SelectedField READ GetSelectedField)
    Q_PROPERTY(bool CellSelect READ GetCellSelect WRITE SetCellSelect)
    Q_PROPERTY(bool CellAutoHeight READ GetCellAutoHeight WRITE SetCellAutoHeight)
    Q_PROPERTY(bool ShowCellHints READ GetShowCellHints WRITE SetShowCellHints)
    Q_PROPERTY(bool Sorting READ GetSorting WRITE SetSorting)
    Q_PROPERTY(TNotifyEvent OnDblClick MEMBER OnDblClick)
    Q_PROPERTY(bool ReadOnly READ GetReadOnly WRITE SetReadOnly)
    Q_PROPERTY(int StretchColumn READ GetStretchColumn WRITE SetStretchColumn)
    Q_PROPERTY(bool ShowFilter READ GetShowFilter WRITE SetShowFilter)
    Q_PROPERTY(bool HighlightSuspiciousValues READ GetHighlightSuspiciousValues WRITE SetHighlightSuspiciousValues)
    Q_PROPERTY(bool ShowNullValues READ GetShowNullValues WRITE SetShowNullValues)
    Q_PROPERTY(bool ShowHyperlinks READ GetShowHyperlinks WRITE SetShowHyperlinks)
    Q_PROPERTY(bool ShowCalculator READ GetShowCalculator WRITE SetShowCalculator)
    Q_PROPERTY(bool ImmediateEditor READ GetImmediateEditor WRITE SetImmediateEditor)
    Q_PROPERTY(SettingTypes::TEnterKey EnterKey READ GetEnterKey WRITE SetEnterKey)
    Q_PROPERTY(TGridKeyEvent OnKeyDown MEMBER OnKeyDown)
    Q_PROPERTY(TGridKeyPressEvent OnKeyPress MEMBER OnKeyPress)
    Q_PROPERTY(TGridKeyEvent OnKeyUp MEMBER OnKeyUp)
    Q_PROPERTY(TNotifyEvent OnSelectedFieldChange MEMBER OnSelectedFieldChange)
    Q_PROPERTY(QMenu* PopupMenu MEMBER PopupMenu)
public:
    explicit TZentDBGridDX(QWidget* parent = nullptr);
    ~TZentDBGridDX() override;

    /// Switched off, a grid without columns gets none.
    bool DynamicColumns = true;
    /// Only kept: blobs are changed in their viewers.
    bool EditBlobs = false;
    /// Columns grow with the texts that are shown and typed.
    bool AdjustColumnByText = false;
    bool RecordEditorOnDblClick = false;
    /// Not owned.
    QPointer<QMenu> PopupMenu;

    /// Double clicks and keys are not raised while the filter row has the focus; the keys of a cell's editor are its
    /// own.
    TNotifyEvent OnDblClick;
    TGridKeyEvent OnKeyDown, OnKeyUp;
    TGridKeyPressEvent OnKeyPress;
    TNotifyEvent OnSelectedFieldChange;
    /// Around each change of order by the user.
    TNotifyEvent BeforeSort, AfterSort;

    TDataSource* GetDataSource() const;
    void SetDataSource(TDataSource* value);
    /// Open or not; null without one.
    TDataSet* GetDataSet() const;
    /// The part that shows the rows and takes the keys.
    TGridView& GetView() const { return *FView; }

    // Looks
    bool GetAlternateRowColor() const { return FView->alternatingRowColors(); }
    void SetAlternateRowColor(bool value) { FView->setAlternatingRowColors(value); }
    TColor GetOddRowColor() const { return FView->OddRowColor; }
    void SetOddRowColor(TColor value) { ChangeLook(FView->OddRowColor, value); }
    TColor GetEvenRowColor() const { return FView->EvenRowColor; }
    void SetEvenRowColor(TColor value) { ChangeLook(FView->EvenRowColor, value); }
    TFont* GetProportionalFont() { return &FProportionalFont; }
    void SetProportionalFont(TFont* value) { FProportionalFont.Assign(*value); }
    bool GetShowImages() const;
    void SetShowImages(bool value);
    bool GetHighlightSuspiciousValues() const;
    void SetHighlightSuspiciousValues(bool value);
    bool GetShowNullValues() const;
    void SetShowNullValues(bool value);
    bool GetShowHyperlinks() const { return FShowHyperlinks; }
    void SetShowHyperlinks(bool value);
    bool GetShowCellHints() const;
    void SetShowCellHints(bool value);
    bool GetCellAutoHeight() const { return FView->GetAutoRowHeight(); }
    void SetCellAutoHeight(bool value) { FView->SetAutoRowHeight(value); }
    int VisibleRowCount() const { return FView->VisibleRowCount(); }

    // Columns
    /// They follow a change of the dataset through the main thread's queue; see ProcessMessageLoop.
    const QList<TGridColumn>& GetColumns() const;
    /// Does at once what the grid has put off.
    void ProcessMessageLoop();
    /// The index of the column that takes the free width, or -1.
    int GetStretchColumn() const;
    void SetStretchColumn(int value);
    /// All columns share the grid's width.
    void SetColumnAutoWidth(bool value);

    // Order and filter
    bool GetSorting() const { return FView->GetHeader().sectionsClickable(); }
    void SetSorting(bool value) { FView->GetHeader().setSectionsClickable(value); }
    QString GetOrderClause() const;
    bool GetShowFilter() const;
    void SetShowFilter(bool value);
    bool IsFilterRowFocused() const;
    TZentFilterCriteria SaveFilter() const;
    /// Puts it in force, without what it says of fields that are not on show. After a failure the former holds.
    void LoadFilter(const TZentFilterCriteria& criteria);
    void ClearFilter() { LoadFilter({}); }

    // Selection. Where nothing is selected, the current row counts as selected.
    bool GetCellSelect() const { return FView->GetCellSelect(); }
    void SetCellSelect(bool value) { FView->SetCellSelect(value); }
    /// The field of the current column.
    TField* GetSelectedField() const;
    /// Provisional, as the dataset's count may be, when all rows are selected.
    qint64 GetSelectedCount() const;
    /// Ascending, from 0.
    QList<int> GetSelectedRows() const;
    /// The selected rows as they are on show, without one that is being inserted. Raises when a row cannot be read.
    QList<TShownRow> GetShownSelection() const;
    /// Of the selected columns; none while whole rows are selected.
    QList<TField*> GetSelectedFields() const;
    /// The last of them becomes the current row.
    void SelectRows(const QList<int>& rows);
    void SelectAll() { FView->selectAll(); }
    void ClearSelection() { FView->SetSelection({}); }

    // Editing
    /// Forbids editing, inserting, appending and deleting alike.
    bool GetReadOnly() const;
    void SetReadOnly(bool value);
    void EnableEditing(bool value) { SetReadOnly(!value); }
    /// Begins the filter of the current column with a character. False where there is none.
    bool TypeIntoFilter(QChar character);
    /// One click on a cell opens its editor, instead of two.
    bool GetImmediateEditor() const { return FImmediateEditor; }
    void SetImmediateEditor(bool value) { FImmediateEditor = value; }
    /// Where Enter leads among records. In other lists it goes on as Tab does.
    TEnterKey GetEnterKey() const;
    void SetEnterKey(TEnterKey value);
    bool GetShowCalculator() const { return FShowCalculator; }
    void SetShowCalculator(bool value);
    /// Whether what is typed goes into a cell's editor.
    bool IsEditorFocused() const;
    /// Opens the editor of the current cell, as a double click does where it has no other meaning.
    void EditCell();
    /// Nothing when the rows cannot be changed. Rows deleted before a failure stay deleted.
    void DeleteSelected(TConfirm confirm);
    virtual void EditRecord() {}
    /// Sorting, filtering and going to the last row pass through here: a descendant may let the user stop them.
    /// The work only reads.
    virtual void RunLongWork(const std::function<void()>& work) { work(); }

protected:
    virtual void DoDblClick() { OnDblClick(this); }
    /// The last step of InitColumn.
    virtual void InitColumnProperties(const TGridColumn& /*column*/, TColumnProperties& /*properties*/) {}
    /// Queues a rebuild of the columns.
    virtual void DataSetChanged();
    virtual void InitColumns(QList<TGridColumn>& columns);
    /// Chooses the editor by the field's type. Without it a column is edited as text.
    virtual void InitColumn(TGridColumn& column);
    /// Keeps the calculator from a column of numbers.
    virtual bool UseTextEditor(const TGridColumn& /*column*/) { return false; }
    /// A key of the view that no event has taken; false leaves it to the view, and then to the form.
    virtual bool HandleKey(const QKeyEvent& key);
    /// Opens the current cell's editor with a text, as if that had been typed. Nothing where it cannot be edited.
    void TypeText(const QString& text);

    TZentGridDBDataController& GetDataController() const { return *FData; }
    bool eventFilter(QObject* watched, QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    friend class TSelectionHold;

    template <class Value>
    void ChangeLook(Value& look, const Value& value)
    {
        look = value;
        FView->Invalidate();
    }
    void ConnectParts();
    void AdjustColumns();
    void GoToColumnOf(const QString& fieldName, bool isUnasked);
    TEditorKind ChooseEditor(const TGridColumn& column);
    void FitText(int column, const QString& text);
    void TitleClicked(int column);
    void UpdateSelectedField();
    void CellClicked(const TCellClick& click);
    void CellDoubleClicked();
    bool FilterViewEvent(QEvent& event);
    void TextComposed(const QString& text);
    void WordComposed(const QString& word);
    bool KeyPressed(const QKeyEvent& key);

    TGridView* FView;
    std::unique_ptr<TZentGridDBDataController> FData;
    std::unique_ptr<TCellPainter> FPainter;
    std::unique_ptr<TCellHints> FHints;
    std::unique_ptr<TCellEditing> FEditing;
    std::unique_ptr<TColumnSizer> FSizer;
    std::unique_ptr<TGridSorting> FSorting;
    std::unique_ptr<TGridFilter> FFilter;

    TFont FProportionalFont;
    /// The one that OnSelectedFieldChange has told of last.
    QPointer<TField> FSelectedField;
    bool FHadSelectedField = false;
    bool FAdjustQueued = false;
    bool FMayWiden = false;
    bool FShowHyperlinks = false;
    bool FShowCalculator = false;
    bool FImmediateEditor = true;
};
