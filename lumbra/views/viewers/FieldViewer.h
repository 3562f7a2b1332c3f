#pragma once

#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/views/viewers/SideButtonsForm.h"
#include "platform/data/DataLink.h"

class TField;
class TZentLabel;
class TZentStatusBar;

/// The base of the windows that show one field of the current record. OK writes the value only if the user has changed
/// it, and stays open when that fails. A viewer lives for one call; a value that cannot be loaded raises from its
/// constructor. Main thread only.
class TFieldViewer : public TSideButtonsForm {
    Q_OBJECT
public:
    /// What Load and a dropped file do. After a failure the former content is still there.
    virtual void LoadFromFile(const QString& fileName) = 0;

protected:
    /// The title is translated here, and followed by the field's name.
    TFieldViewer(TField& field, const QString& name, const char* title);

    bool CloseQuery() override;

    virtual bool IsModified() const = 0;
    /// What is to be stored.
    virtual QVariant GetValue() const = 0;

    /// Raises when its dataset has been closed meanwhile.
    TField& Field() const { return FCell.Field(); }
    /// The stored value as it was at opening.
    const QVariant& Source() const { return FCell.Value(); }
    bool GetReadOnly() const { return FReadOnly; }
    void MakeReadOnly() { FReadOnly = true; }

    /// Also takes dropped files, unless the viewer is read-only.
    void SetDataArea(QWidget& control);
    /// As AddButton, but disabled in a read-only viewer.
    TZentButton* AddEditButton(const char* caption, const char* hint, const std::function<void()>& onClick);
    TZentButton* AddClosingButtons();
    /// To the right of the former ones; the first panel is the one for ShowModified.
    TZentLabel* AddStatusPanel(const QString& text = {});
    void ShowModified();

    void AskAndLoad(const QString& title, const QString& filter);
    /// Empty after Cancel. The user has agreed to replace a file of that name.
    static QString AskFileToSave(const QString& title, const QString& filter);
    static QString AllFilesFilter();
    static QString InsertModeText(bool inserts);

private:
    /// Whoever stores the rows because the program has to end gets what was typed here too, without an OK.
    class TLink : public TDataLink {
    public:
        explicit TLink(TFieldViewer& viewer) : FViewer(viewer) {}

    protected:
        void UpdateData() override { FViewer.Accept(); }

    private:
        TFieldViewer& FViewer;
    };

    /// OK would write.
    bool HasChanges() const { return !FReadOnly && IsModified(); }
    void Accept();

    TShownCell FCell;
    TDataSource FDataSource;
    TLink FLink{*this};
    bool FReadOnly;
    TZentStatusBar* FStatusBar;
    TZentLabel* FStatusPanelModified;
};
