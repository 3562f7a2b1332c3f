#pragma once

#include "lumbra/ui/forms/DialogForm.h"

class TZentListBox;

/// What it means to the caller that no column is selected.
enum class TNoneSelected { Nothing, AllColumns };

/// Two lists, between which the user moves columns, and in the second of which the user orders them.
/// A column is known by its place among those offered, so two of them may look alike.
class TfrmSelectFields : public TDialogForm {
    Q_OBJECT
public:
    TfrmSelectFields(const QString& caption, QStringList displayNames, QList<int> chosen, TNoneSelected noneSelected);

    /// Many click a column and then OK. Unless columns have been selected at any time, that one is meant.
    QList<int> GetChosen() const;

protected:
    void DoShow() override;

private:
    QLayout* CreateList(const QString& caption, TZentListBox*& list, void (TfrmSelectFields::*onDblClick)());
    QLayout* CreateButtons();

    void Add();
    void AddAll();
    void Remove();
    void RemoveAll();
    void MoveUp() { MoveBy(-1); }
    void MoveDown() { MoveBy(1); }
    void MoveBy(int distance);

    QList<int> Available() const;
    void FillLists(int availableRow, int selectedRow);
    void EnableButtons();

    QStringList FDisplayNames;
    QList<int> FChosen;
    bool FHadChosen = false;
    TZentListBox* FAvailableList = nullptr;
    TZentListBox* FSelectedList = nullptr;
    /// Each with the test of whether it can be pressed.
    QList<std::pair<TZentButton*, std::function<bool()>>> FButtons;
};

/// Lets the user choose and order some of `fieldNames`, shown as `displayNames`. True after OK, and only then
/// `selected` changes; names in it that are not offered, even in another letter case, are dropped.
bool SelectFields(const QStringList& fieldNames, const QStringList& displayNames, QStringList& selected,
                  const QString& caption, TNoneSelected noneSelected = TNoneSelected::Nothing);
