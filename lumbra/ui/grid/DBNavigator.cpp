#include "lumbra/ui/grid/DBNavigator.h"

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/grid/DeleteRows.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "platform/data/DataLink.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"

#include <QBoxLayout>
#include <QToolButton>

namespace {

struct TButtonLook {
    const char* Picture;
    const char* Hint;
};

/// In the order of TNavigatorButton.
constexpr TButtonLook ButtonLooks[] = {
    {"pngNavFirst", "First record"},
    {"pngNavPriorPage", "Prior page"},
    {"pngNavPrior", "Prior record"},
    {"pngNavNext", "Next record"},
    {"pngNavNextPage", "Next page"},
    {"pngNavLast", "Last record"},
    {"pngNavInsert", "Insert record"},
    {"pngNavAppend", "Append record"},
    {"pngNavDelete", "Delete record"},
    {"pngNavEdit", "Edit record"},
    {"pngNavPost", "Post edit"},
    {"pngNavCancel", "Cancel edit"},
    {"pngNavRefresh", "Refresh data"},
    {"pngNavSaveBookmark", "Save bookmark"},
    {"pngNavGotoBookmark", "Go to bookmark"},
    {"pngNavFilter", "Filter data"},
};

} // namespace

class TZentDBNavigator::TLink : public TDataLink {
public:
    explicit TLink(TZentDBNavigator& navigator) : FNavigator(navigator) {}

protected:
    void ActiveChanged() override
    {
        FNavigator.FBookmark.clear();
        FNavigator.UpdateButtons();
    }
    void EditingChanged() override { FNavigator.UpdateButtons(); }
    void DataSetChanged() override { FNavigator.UpdateButtons(); }
    void LayoutChanged() override { FNavigator.LayoutChanged(); }

private:
    TZentDBNavigator& FNavigator;
};

TZentDBNavigator::TZentDBNavigator(QWidget* parent) : TControl(parent), FLink(std::make_unique<TLink>(*this))
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    for (const TButtonLook& look : ButtonLooks) {
        auto* button = new QToolButton(this);
        const auto index = TNavigatorButton(FButtons.size());
        button->setIcon(FindPicture(look.Picture));
        button->setToolTip(Localize(look.Hint));
        button->setAccessibleName(button->toolTip());
        button->setAutoRaise(true);
        button->setAutoRepeat(index >= nbPriorPage && index <= nbNextPage);
        button->setFocusPolicy(Qt::NoFocus);
        button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        ConnectGuarded(button, &QToolButton::clicked, this, [this, index] { ButtonClicked(index); });
        layout->addWidget(button);
        FButtons.append(button);
    }
    UpdateButtons();
}

TZentDBNavigator::~TZentDBNavigator() = default;

TDataSource* TZentDBNavigator::GetDataSource() const
{
    return FLink->GetDataSource();
}

void TZentDBNavigator::SetDataSource(TDataSource* value)
{
    FLink->SetDataSource(value);
}

QSize TZentDBNavigator::minimumSizeHint() const
{
    const int side = FButtons.front()->sizeHint().height();
    return {GetButtonCount() * side, side};
}

/// A bookmark outlives a refresh, but in another table it would name a stranger.
void TZentDBNavigator::LayoutChanged()
{
    if (!FBookmark.isEmpty() && GetFieldNames() != FBookmarkedFields)
        FBookmark.clear();
    UpdateButtons();
}

QStringList TZentDBNavigator::GetFieldNames() const
{
    QStringList names;
    if (const TDataSet* dataSet = FLink->GetDataSet())
        for (const TField* field : dataSet->GetFields())
            names.append(field->GetFieldName());
    return names;
}

void TZentDBNavigator::UpdateButtons()
{
    const TDataSet* dataSet = FLink->GetActive() ? FLink->GetDataSet() : nullptr;
    for (int index = 0; index < FButtons.size(); ++index)
        FButtons[index]->setEnabled(dataSet && dataSet->GetActive() && CanAct(TNavigatorButton(index), *dataSet));
}

bool TZentDBNavigator::CanAct(TNavigatorButton button, const TDataSet& dataSet) const
{
    const bool hasRows = !dataSet.IsEmpty();
    const bool isLast = dataSet.ValidRecordCount() && dataSet.GetRecordIndex() >= dataSet.GetRecordCount() - 1;
    switch (button) {
    case nbFirst:
    case nbPriorPage:
    case nbPrior: return dataSet.GetRecordIndex() > 0;
    case nbNext:
    case nbNextPage:
    case nbLast: return hasRows && !isLast;
    case nbInsert:
    case nbAppend: return dataSet.GetCanModify();
    case nbDelete: return hasRows && dataSet.GetCanModify();
    case nbEdit: return hasRows && dataSet.GetCanModify() && !dataSet.IsEditing();
    case nbPost:
    case nbCancel: return dataSet.IsEditing();
    case nbSaveBookmark: return hasRows && dataSet.GetState() != dsInsert;
    case nbGotoBookmark: return !FBookmark.isEmpty();
    case nbFilter: return qobject_cast<const TDLDataSet*>(&dataSet) != nullptr;
    default: return true;
    }
}

void TZentDBNavigator::ButtonClicked(TNavigatorButton button)
{
    bool goOn = true;
    OnButtonClick(this, button, goOn);
    if (!goOn)
        return;
    if (TDataSet* dataSet = FLink->GetDataSet(); dataSet && dataSet->GetActive()) {
        if (button == nbDelete)
            PromptDeleteRecord(*dataSet);
        else
            Act(button, *dataSet);
    }
    UpdateButtons();
}

void TZentDBNavigator::Act(TNavigatorButton button, TDataSet& dataSet)
{
    const TWaitCursor waitCursor;
    const auto move = [&](const std::function<void()>& work) {
        dataSet.CheckBrowseMode();
        RunStoppable(&dataSet, [&] { MoveOrStay(dataSet, work); });
    };
    // Counted from where the post of an edit puts the record, the way would lead to another one.
    const auto moveBy = [&](int rows) {
        dataSet.IsEditing() ? void(dataSet.MoveBy(rows)) : move([&] { dataSet.MoveBy(rows); });
    };
    switch (button) {
    case nbFirst: move([&] { dataSet.First(); }); break;
    case nbPriorPage: moveBy(-PageSize); break;
    case nbPrior: moveBy(-1); break;
    case nbNext: moveBy(1); break;
    case nbNextPage: moveBy(PageSize); break;
    case nbLast: move([&] { dataSet.Last(); }); break;
    case nbInsert: dataSet.Insert(); break;
    case nbAppend:
        // Appending would look for the end too, but could not be stopped.
        move([&] { dataSet.Last(); });
        dataSet.Append();
        break;
    case nbDelete: break; // asks first
    case nbEdit: dataSet.Edit(); break;
    case nbPost: dataSet.CheckBrowseMode(); break;
    case nbCancel: dataSet.TakeBack(); break;
    case nbRefresh: dataSet.Refresh(); break;
    case nbSaveBookmark:
        FBookmark = dataSet.GetBookmark();
        FBookmarkedFields = GetFieldNames();
        break;
    case nbGotoBookmark: move([&] { dataSet.GotoBookmark(FBookmark); }); break;
    case nbFilter: {
        auto& filtered = *CheckedCast<TDLDataSet>(&dataSet);
        filtered.SetFiltered(!filtered.GetFiltered());
    }
    }
}
