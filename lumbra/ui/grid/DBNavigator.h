#pragma once

#include "platform/data/DataSource.h"
#include "platform/ui/Control.h"

class QToolButton;

/// The buttons of a navigator, from left to right.
enum TNavigatorButton {
    nbFirst,
    nbPriorPage,
    nbPrior,
    nbNext,
    nbNextPage,
    nbLast,
    nbInsert,
    nbAppend,
    nbDelete,
    nbEdit,
    nbPost,
    nbCancel,
    nbRefresh,
    nbSaveBookmark,
    nbGotoBookmark,
    nbFilter
};

/// The sender, the button's index, and whether the button's own action is to follow.
using TNavigatorButtonClickEvent = TMethodOf<QObject*, int, bool&>;

/// A bar of buttons that move through the rows of a data source and edit them; each is enabled while it can act.
/// The buttons never take the focus, so a cell's editor stays open for Post and Cancel. Main thread only.
class TZentDBNavigator : public TControl<QWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(TDataSource* DataSource READ GetDataSource WRITE SetDataSource)
    Q_PROPERTY(int ButtonCount READ GetButtonCount)
    Q_PROPERTY(TNavigatorButtonClickEvent OnButtonClick MEMBER OnButtonClick)
public:
    explicit TZentDBNavigator(QWidget* parent = nullptr);
    ~TZentDBNavigator() override;

    TNavigatorButtonClickEvent OnButtonClick;
    /// How many rows the two page buttons move.
    int PageSize = 20;

    TDataSource* GetDataSource() const;
    void SetDataSource(TDataSource* value);
    /// The bar's least width, in heights of a button.
    int GetButtonCount() const { return 14; }
    /// To hide one: `GetButton(nbFilter).hide()`.
    QToolButton& GetButton(TNavigatorButton button) const { return *FButtons.at(button); }
    /// What the button does, but for nbDelete, which asks first. Raises where that fails.
    void Act(TNavigatorButton button, TDataSet& dataSet);

    QSize minimumSizeHint() const override;

private:
    class TLink;

    void LayoutChanged();
    QStringList GetFieldNames() const;
    void UpdateButtons();
    bool CanAct(TNavigatorButton button, const TDataSet& dataSet) const;
    void ButtonClicked(TNavigatorButton button);

    std::unique_ptr<TLink> FLink;
    QList<QToolButton*> FButtons;
    TBookmark FBookmark;
    QStringList FBookmarkedFields;
};
