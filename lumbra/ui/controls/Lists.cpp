#include "lumbra/ui/controls/Lists.h"

#include "platform/rtl/Guard.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QLineEdit>
#include <QTimer>

#include <limits>

TZentCustomComboBox::TZentCustomComboBox(QWidget* parent) : TControl(parent)
{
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
        clear();
        addItems(FItems.Lines());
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
    ConnectGuarded(this, &QTreeWidget::currentItemChanged, this, [this] { OnFocusedNodeChanged(this); });
}
