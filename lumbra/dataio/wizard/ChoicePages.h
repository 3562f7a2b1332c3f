#pragma once

#include "lumbra/dataio/wizard/WizardChoices.h"
#include "platform/rtl/Method.h"

#include <QHash>
#include <QStringList>

class QAbstractButton;
class QVBoxLayout;
class QWidget;
class TZentComboBox;
class TZentEdit;
class TZentLabel;

/// The controls in which the wizard's choices are made, all known by their component names, under which their
/// values are also stored. The wizard's form owns this object, and the pages own the controls.
class TChoicePages : public TObject {
public:
    /// Any control has changed; the sender is that control.
    TNotifyEvent OnChange;

    /// The page's controls, without a parent yet. Not for the pages of the objects and of the progress.
    QWidget* CreatePage(TWizardPage page);

    /// ScriptUsesTransaction is not a choice, and stays false.
    TWizardChoices Read() const;
    /// Shows only the boxes that mean something for these choices.
    void ShowBoxesFor(const TWizardChoices& choices);
    void SetCurrentAlias(const QString& alias);
    /// Fills both lists of databases; a sole one is selected.
    void SetOtherAliases(const QStringList& aliases);
    /// On the last page before the transfer.
    void SetReplacedNames(const QString& alias, const QStringList& names);
    void SetSourceEncoding(TScriptEncoding encoding);
    void TickUseTransaction();
    /// Asks whether an existing file may be replaced by the script, once for each name.
    bool ConfirmTargetFile();

    /// Lines of a name, "=" and a value.
    QStringList SaveState() const;
    void RestoreState(const QStringList& lines);

private:
    void AddButtons(TWizardPage page, QVBoxLayout& rows);
    void AddComboBox(QVBoxLayout& rows, const char* label, const QString& name);
    void AddEdit(QVBoxLayout& rows, const char* label, const QString& name,
                 std::function<std::optional<QString>(QString)> browse);
    std::optional<QString> BrowseForTargetFile(const QString& fileName);
    bool IsChecked(const QString& name) const;
    TTransferWay ReadWay() const;
    QString ReadPartner(TTransferWay way) const;

    QHash<QString, QAbstractButton*> FButtons;
    QHash<QString, TZentLabel*> FNotes;
    QHash<QString, TZentComboBox*> FComboBoxes;
    QHash<QString, TZentEdit*> FEdits;
    TZentLabel* FReplacedNote = nullptr;
    QString FConfirmedTargetFile;
};
