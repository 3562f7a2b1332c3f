#pragma once

#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/objecteditor/layout/VclHelper.h"

/// The Design tab: it holds the three designers, of which at most one is visible.
/// Its tab owns it.
class TLumbraDesignView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(bool DesignModified MEMBER FDesignModified WRITE SetDesignModified)
    Q_PROPERTY(bool Modified READ GetModified)
    Q_PROPERTY(TNotifyEvent OnModifiedChange MEMBER OnModifiedChange)
public:
    explicit TLumbraDesignView(QWidget* parent);

    TNotifyEvent OnModifiedChange;

    void SetDesignModified(bool value);
    /// The design is modified, or a cell is being typed, which another design would take away as well.
    bool GetModified() const;
    Q_INVOKABLE void DesignerTypingChange(QObject*) { OnModifiedChange(this); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool FDesignModified = false;
};

/// One designer: an object editor on a clone of Source, or on a new item while there is none.
/// It changes nothing itself; Apply raises its events. It is hidden at first. Main thread only.
class TLumbraObjectDesignView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(QObject* Source READ GetSource WRITE SetSource)
    Q_PROPERTY(QObject* Target READ GetTarget)
    Q_PROPERTY(bool ShowConstraintNames READ GetShowConstraintNames WRITE SetShowConstraintNames)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(TApplyChangesEvent BeforeApplyChanges MEMBER BeforeApplyChanges)
    Q_PROPERTY(TApplyChangesEvent OnApplyChanges MEMBER OnApplyChanges)
    Q_PROPERTY(TApplyChangesEvent AfterApplyChanges MEMBER AfterApplyChanges)
    Q_PROPERTY(TNotifyEvent OnCancelChanges MEMBER OnCancelChanges)
    Q_PROPERTY(TNotifyEvent OnTypingChange MEMBER OnTypingChange)
public:
    explicit TLumbraObjectDesignView(QWidget* parent);

    /// Target is another object.
    TNotifyEvent OnChange;
    /// The last one also after a failure.
    TApplyChangesEvent BeforeApplyChanges, OnApplyChanges, AfterApplyChanges;
    TNotifyEvent OnCancelChanges, OnTypingChange;

    /// Builds the editor, and comes before all else. The page on show is remembered under the identifier.
    void Initialize(TClass sourceClass, TEditorContextRef context, const QString& identifier);
    TVclHelper& EditorHelper() const;

    QObject* GetSource() const { return EditorHelper().GetSource(); }
    /// Another one discards the edits.
    void SetSource(QObject* value);
    QObject* GetTarget() const { return EditorHelper().GetBuffer(); }
    bool IsTyping() const { return FEditorHelper && FEditorHelper->IsTyping(); }
    bool GetShowConstraintNames() const;
    /// For all designers. One that is being edited follows when it is done.
    void SetShowConstraintNames(bool value);

    /// Shows the first page.
    Q_INVOKABLE void ResetTab(QObject* Sender);
    /// A model fills a changed object in place. The designer follows, unless that would cost the user an edit.
    Q_INVOKABLE void MetadataAfterRefresh(QObject* Sender);

private:
    void RecreateEditor(QObject* source);
    void ConnectEditor();
    void EditorCancelChanges(QObject* sender);
    bool IsBeingEdited() const;

    QPointer<TVclHelper> FEditorHelper;
    TClass FSourceClass;
    TEditorContextRef FContext;
    QString FPageKey;
    bool FNeedRecreateEditor = false;
};
