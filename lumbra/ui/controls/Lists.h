#pragma once

// Controls that offer a choice of items. Their events are raised by changes from code too.

#include "platform/rtl/StringList.h"
#include "platform/ui/Control.h"

#include <QComboBox>
#include <QListWidget>
#include <QTreeWidget>

#include <optional>

/// What both combo boxes have. It starts as an edit with a list.
class TZentCustomComboBox : public TControl<QComboBox> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(QString Text READ currentText WRITE SetText)
    Q_PROPERTY(int ItemIndex READ currentIndex WRITE setCurrentIndex)
    Q_PROPERTY(ControlTypes::TComboBoxStyle Style READ GetStyle WRITE SetStyle)
    Q_PROPERTY(bool AutoComplete READ GetAutoComplete WRITE SetAutoComplete)
    Q_PROPERTY(int DropDownCount READ maxVisibleItems WRITE setMaxVisibleItems)
    Q_PROPERTY(TNotifyEvent OnDropDown MEMBER OnDropDown)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
public:
    /// Before the list opens, so that the handler can still fill it.
    TNotifyEvent OnDropDown;
    TNotifyEvent OnChange;

    /// In a fixed list, a text that is not among the items selects none.
    void SetText(const QString& value);
    /// Reads csDropDownList for a fixed list and csDropDown for all others.
    TComboBoxStyle GetStyle() const { return isEditable() ? csDropDown : csDropDownList; }
    void SetStyle(TComboBoxStyle value);
    bool GetAutoComplete() const { return FAutoComplete; }
    void SetAutoComplete(bool value);

    /// Stays true until the event that closed the list has been handled to its end.
    bool IsDroppedDown() const { return FDroppedDown; }
    void CloseUp() { hidePopup(); }

    void showPopup() override;
    void hidePopup() override;

protected:
    explicit TZentCustomComboBox(QWidget* parent);

private:
    bool FAutoComplete = true;
    bool FDroppedDown = false;
};

/// Its list shows the lines of Items. Changing them leaves the text as it is.
class TZentComboBox : public TZentCustomComboBox {
    Q_OBJECT
    Q_PROPERTY(TStringList* Items READ GetItems)
public:
    explicit TZentComboBox(QWidget* parent = nullptr);

    TStringList* GetItems() { return &FItems; }

private:
    void ItemsChanged(QObject* sender);

    TStringList FItems;
    QStringList FShown;
};

/// Its items have pictures: add them with addItem.
class TZentImageComboBox : public TZentCustomComboBox {
    Q_OBJECT
public:
    explicit TZentImageComboBox(QWidget* parent = nullptr) : TZentCustomComboBox(parent) {}
};

class TZentListBox : public TControl<QListWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(int ItemIndex READ currentRow WRITE setCurrentRow)
    Q_PROPERTY(TNotifyEvent OnClick MEMBER OnClick)
    Q_PROPERTY(TNotifyEvent OnDblClick MEMBER OnDblClick)
public:
    explicit TZentListBox(QWidget* parent = nullptr);

    /// The selection has changed.
    TNotifyEvent OnClick;
    TNotifyEvent OnDblClick;
};

/// A tree, or with nodes of one level a list, such as stands beside a splitter.
class TZentTreeList : public TControl<QTreeWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(int ItemIndex READ GetItemIndex WRITE SetItemIndex)
    Q_PROPERTY(int Width READ width WRITE SetWidth)
    Q_PROPERTY(TNotifyEvent OnFocusedNodeChanged MEMBER OnFocusedNodeChanged)
    Q_PROPERTY(TNotifyEvent OnSelectionChanged MEMBER OnSelectionChanged)
    Q_PROPERTY(TNotifyEvent OnResize MEMBER OnResize)
public:
    explicit TZentTreeList(QWidget* parent = nullptr);

    TNotifyEvent OnFocusedNodeChanged;
    TNotifyEvent OnSelectionChanged;
    TNotifyEvent OnResize;

    /// The focused node's place among its siblings; -1 when there is none.
    int GetItemIndex() const { return currentIndex().row(); }
    /// Focuses that top-level node; any other number takes the focus from all.
    void SetItemIndex(int value) { setCurrentItem(topLevelItem(value)); }
    /// Moves the handle of the splitter that holds the tree; of a layout it is only a wish.
    void SetWidth(int value);

    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    std::optional<int> FWishedWidth;
};
