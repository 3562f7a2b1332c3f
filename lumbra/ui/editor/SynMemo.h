#pragma once

#include "lumbra/ui/editor/SynEdit.h"

/// An editor in the colours of the editor theme, which it follows when the look and feel changes.
class TSynMemoDX : public TSynMemo {
    Q_OBJECT
public:
    explicit TSynMemoDX(QWidget* parent = nullptr);

    /// To the editor and to its highlighter. Call it after attaching one, and when the saved colours
    /// of highlighters have changed.
    void ApplyTheme();

protected:
    void changeEvent(QEvent* event) override;
};

/// The editor of all SQL in the program. Whenever it gets a parent it takes the Tab key and goes back
/// to `SqlEditorOptions`, so `SmartTabs` is set after that.
class TZentSynMemo : public TSynMemoDX {
    Q_OBJECT
    Q_PROPERTY(bool SmartTabs READ GetSmartTabs WRITE SetSmartTabs)
    Q_PROPERTY(QString Text READ GetText WRITE SetText)
    Q_PROPERTY(TNotifyEvent OnResize MEMBER OnResize)
public:
    static constexpr TSynEditorOptions SqlEditorOptions =
        eoAltSetsColumnMode | eoAutoIndent | eoAutoSizeMaxScrollWidth | eoDragDropEditing | eoDropFiles |
        eoEnhanceHomeKey | eoEnhanceEndKey | eoGroupUndo | eoHideShowScrollbars | eoKeepCaretX | eoShowScrollHint |
        eoSmartTabDelete | eoSmartTabs | eoTabIndent | eoTabsToSpaces;

    explicit TZentSynMemo(QWidget* parent = nullptr);

    /// Free for whoever creates the editor, to tell it from others.
    QString FIdent;

    bool GetSmartTabs() const { return HasOption(eoSmartTabs); }
    void SetSmartTabs(bool value) { SetOption(eoSmartTabs, value); }

protected:
    void changeEvent(QEvent* event) override;

private:
    void ParentChanged();
};
