#pragma once

#include "lumbra/ui/grid/DataController.h"
#include "lumbra/ui/grid/columns/FilterCriteria.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QToolButton;

/// A grid's filter row, with one edit for each column, and the bar below the rows that shows the filter's text.
/// Typing filters the dataset after a pause, a date or time when its edit is left. Both show what is in force:
/// after a failure, and when somebody else has changed the dataset's filter. The grid owns it and its widgets.
class TGridFilter : public QObject {
    Q_OBJECT
public:
    TGridFilter(TZentGridDBDataController& data, QWidget& grid);

    QWidget& GetBar() const { return *FBar; }
    bool GetVisible() const;
    void SetVisible(bool value);
    bool HasFocus() const;
    /// Moves the focus to the edit of the current column. False when that has none to type into.
    bool Enter();
    bool IsFiltering() const { return FFiltering; }

    const TZentFilterCriteria& GetCriteria() const { return FCriteria; }
    void Apply(const TZentFilterCriteria& criteria);
    /// The columns are new.
    void UpdateEdits();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    TDLDataSet* GetDataSet() const;
    void CreateBar();
    QLineEdit* CreateEdit();
    void PlaceEdits();
    void ShowCriteria();
    void ShowFilterText();
    QString TextOf(const QLineEdit& edit) const;
    void TextEdited();
    void Compose(const QInputMethodEvent& event);
    void ApplyTyped();
    void ApplyUnasked();
    void PutInForce(TZentFilterCriteria criteria, QString filter);
    void FilterDataSet(TDLDataSet& dataSet, const QString& filter, bool filtered);
    bool HandleKey(const QKeyEvent& key);

    TZentGridDBDataController& FData;
    QWidget* FRow;
    QList<QLineEdit*> FEdits;
    QWidget* FBar;
    QCheckBox* FActiveBox = nullptr;
    QToolButton* FClearButton = nullptr;
    QLabel* FTextLabel = nullptr;
    QTimer FTypingPause;

    /// What is in force, and its text.
    TZentFilterCriteria FCriteria;
    QString FFilterText;
    /// What an input method shows in the edit that has the focus, and has not sent yet.
    QString FComposedWord;
    /// The edits hold texts that are not in force yet.
    bool FTyped = false;
    bool FFiltering = false;
};
