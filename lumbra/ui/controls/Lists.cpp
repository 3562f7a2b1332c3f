#include "lumbra/ui/controls/Lists.h"

#include "platform/rtl/Guard.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSplitter>
#include <QStyledItemDelegate>
#include <QTimer>

#include <algorithm>
#include <limits>

namespace {

/// Lets Ctrl+Tab through to the pages around a combo box, which would search its items for a tab character.
class TPageKeysFilter : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        auto& key = static_cast<QKeyEvent&>(*event);
        if (!key.matches(QKeySequence::NextChild) && !key.matches(QKeySequence::PreviousChild))
            return false;
        key.ignore();
        return true;
    }
};

/// Makes rows without a picture as high as those with one. Qt leaves no gap between their texts and check boxes.
class TSpacedRows : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        constexpr int Gap = 4;
        return QStyledItemDelegate::sizeHint(option, index).expandedTo({0, option.fontMetrics.height() + Gap});
    }
};

} // namespace

TZentCustomComboBox::TZentCustomComboBox(QWidget* parent) : TControl(parent)
{
    installEventFilter(new TPageKeysFilter(this));
    setInsertPolicy(NoInsert);
    SetStyle(csDropDown);
    ConnectGuarded(this, &QComboBox::currentTextChanged, this, [this] { OnChange(this); });
}

void TZentCustomComboBox::SetText(const QString& value)
{
    const int index = findText(value, Qt::MatchExactly | Qt::MatchCaseSensitive);
    if (index >= 0 || !isEditable())
        setCurrentIndex(index);
    if (currentText() != value)
        setEditText(value);
}

void TZentCustomComboBox::SetStyle(TComboBoxStyle value)
{
    setEditable(value != csDropDownList);
    if (lineEdit())
        lineEdit()->setMaxLength(std::numeric_limits<int>::max());
    SetAutoComplete(FAutoComplete);
}

void TZentCustomComboBox::SetAutoComplete(bool value)
{
    FAutoComplete = value;
    if (!isEditable())
        return;
    // Qt's own completer ignores case, and would turn a typed "abc" into the earlier entry "ABC".
    delete completer();
    if (value) {
        auto* exact = new QCompleter(model(), lineEdit());
        exact->setCompletionMode(QCompleter::InlineCompletion);
        setCompleter(exact);
    }
}

void TZentCustomComboBox::showPopup()
{
    Guard([this] { OnDropDown(this); });
    QComboBox::showPopup();
    FDroppedDown = view()->isVisible();
}

void TZentCustomComboBox::hidePopup()
{
    QComboBox::hidePopup();
    QTimer::singleShot(0, this, [this] { FDroppedDown = view()->isVisible(); });
}

TZentComboBox::TZentComboBox(QWidget* parent) : TZentCustomComboBox(parent)
{
    FItems.OnChange = {this, &TZentComboBox::ItemsChanged};
}

void TZentComboBox::ItemsChanged(QObject*)
{
    const QString before = currentText();
    {
        const QSignalBlocker silent(this);
        // Lists are often filled line by line, and each line would make all the items anew.
        const QStringList& lines = FItems.Lines();
        const int kept = static_cast<int>(std::ranges::mismatch(lines, std::as_const(FShown)).in1 - lines.begin());
        model()->removeRows(kept, count() - kept);
        addItems(lines.sliced(kept));
        FShown = lines;
        setCurrentIndex(-1);
        SetText(before);
    }
    if (currentText() != before)
        OnChange(this);
}

TZentListBox::TZentListBox(QWidget* parent) : TControl(parent)
{
    ConnectGuarded(this, &QListWidget::itemSelectionChanged, this, [this] { OnClick(this); });
    ConnectGuarded(this, &QListWidget::itemDoubleClicked, this, [this] { OnDblClick(this); });
}

TZentTreeList::TZentTreeList(QWidget* parent) : TControl(parent)
{
    setUniformRowHeights(true);
    setItemDelegate(new TSpacedRows(this));
    ConnectGuarded(this, &QTreeWidget::currentItemChanged, this, [this] { OnFocusedNodeChanged(this); });
    ConnectGuarded(this, &QTreeWidget::itemSelectionChanged, this, [this] { OnSelectionChanged(this); });
}

void TZentTreeList::SetWidth(int value)
{
    FWishedWidth = std::clamp(value, 0, QWIDGETSIZE_MAX);
    updateGeometry();
    auto* splitter = qobject_cast<QSplitter*>(parentWidget());
    if (!splitter || splitter->count() != 2 || !splitter->isVisible()) {
        resize(*FWishedWidth, height());
        return;
    }
    const int rest = std::max(1, splitter->width() - splitter->handleWidth() - *FWishedWidth);
    splitter->setSizes(splitter->widget(0) == this ? QList{*FWishedWidth, rest} : QList{rest, *FWishedWidth});
}

QSize TZentTreeList::sizeHint() const
{
    const QSize hint = QTreeWidget::sizeHint();
    return {FWishedWidth.value_or(hint.width()), hint.height()};
}

void TZentTreeList::resizeEvent(QResizeEvent* event)
{
    QTreeWidget::resizeEvent(event);
    Guard([this] { OnResize(this); });
}
