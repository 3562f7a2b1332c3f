#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/ui/objecteditor/Context.h"
#include "platform/rtl/Component.h"

/// Its handler gets the view's helper, the edited object (null for a new one) and the buffer.
using TApplyChangesEvent = TMethodOf<QObject*, QObject*, QObject*>;

/// Base of what ties some controls to the edited object.
/// The helper of the view owns it, and gives it each new buffer as its source.
class TEditorHelper : public TComponent {
public:
    using TComponent::TComponent;

    TNotifyPropertyChanged* GetSource() const { return FSource; }
    void SetSource(TNotifyPropertyChanged* value);

    /// The user has typed something that the source doesn't have yet.
    virtual bool HasPendingEdit() const { return false; }
    /// Hands that to the source.
    virtual void EndEdit() {}

protected:
    virtual void AddBindings() {}
    /// A pending edit is dropped.
    virtual void RemoveBindings() {}

private:
    TNotifyPropertyChanged* FSource = nullptr;
};

/// The state of one generated view; its container owns it. The controls edit Buffer: a clone of Source while the
/// view is buffered, else Source itself, and without a source a new object. A source that ends is dropped.
/// Main thread only.
class TObjectEditorHelper : public TComponent {
    Q_OBJECT
    Q_PROPERTY(QObject* Source READ GetSource WRITE SetSource)
    Q_PROPERTY(QObject* Buffer READ GetBuffer)
    Q_PROPERTY(TApplyChangesEvent BeforeApplyChanges MEMBER BeforeApplyChanges)
    Q_PROPERTY(TApplyChangesEvent OnApplyChanges MEMBER OnApplyChanges)
    Q_PROPERTY(TApplyChangesEvent AfterApplyChanges MEMBER AfterApplyChanges)
    Q_PROPERTY(TNotifyEvent OnBufferChange MEMBER OnBufferChange)
    Q_PROPERTY(TNotifyEvent OnCancelChanges MEMBER OnCancelChanges)
public:
    TObjectEditorHelper(QObject& container, TClass sourceClass, TEditorContextRef context);
    ~TObjectEditorHelper() override;

    /// Apply then raises the three events below instead of copying the buffer into the source.
    bool CustomApplyChanges = false;
    TApplyChangesEvent BeforeApplyChanges;
    TApplyChangesEvent OnApplyChanges;
    /// Also after a failure of OnApplyChanges.
    TApplyChangesEvent AfterApplyChanges;
    TNotifyEvent OnBufferChange;
    TNotifyEvent OnCancelChanges;

    TClass GetSourceClass() const { return FSourceClass; }
    const TEditorContextRef& GetContext() const { return FContext; }
    QObject* GetSource() const { return FSourceEnd.Subject(); }
    /// Another source discards the edits.
    void SetSource(QObject* value);
    QObject* GetBuffer() const { return FBuffer; }
    /// The user has changed the clone of the source, or is typing into it; what others did to the source doesn't count.
    bool IsEdited() const;
    /// Discards the edits, and shows the source as it is now.
    void Reload() { ReplaceBuffer(GetSource()); }
    bool GetBuffered() const { return FBuffered; }
    void SetBuffered(bool value);

    /// The names of the pages; beside each stands its container.
    TStringList& Pages() { return FPages; }
    /// Null when there is no such page.
    QObject* GetContainer(const QString& page) const;

    /// Keeps what others have changed in the source meanwhile, unless the user has changed that property too.
    /// After a failure the edits are still there.
    Q_INVOKABLE void Apply(QObject* Sender);
    Q_INVOKABLE void Ok(QObject* Sender) { Apply(Sender); }
    /// Without a source, the buffer is a new object again.
    Q_INVOKABLE void Cancel(QObject* Sender);
    /// Asks first. Only for a buffer that is an IResetable.
    Q_INVOKABLE void Reset(QObject* Sender);

    /// The view has been built: it gets its first buffer.
    void InitializeBuffer();
    /// The view gives way to another: its bindings end now, and it is freed as soon as no call is inside it.
    virtual void Retire();

    virtual void AlignLabels() = 0;
    virtual void MapListBoxToPageControl() = 0;

protected:
    /// An empty name stands for all properties.
    virtual void BufferPropertyChange(QObject* sender, const QString& propertyName) = 0;
    virtual bool ConfirmReset() = 0;

    bool HasPendingEdit() const;
    void EndEdits();
    /// Lets go of source and buffer without telling anybody.
    void Detach();

private:
    QList<TEditorHelper*> EditorHelpers() const;
    void ReplaceBuffer(QObject* source);
    void SetBuffer(TNotifyPropertyChanged* value);
    void SetSourceReferences(TNotifyPropertyChanged* value);
    void CopyBufferToSource();
    void ApplyThroughEvents();

    TClass FSourceClass;
    TEditorContextRef FContext;
    TStringList FPages;
    TEndWatch FSourceEnd;
    TNotifyPropertyChanged* FBuffer = nullptr;
    /// Shared with an Apply under way, during which the view may get another buffer.
    std::shared_ptr<QObject> FOwnedBuffer;
    /// The source as it was when the buffer was made.
    std::unique_ptr<QObject> FOriginal;
    bool FBuffered = false;
    bool FApplying = false;
    bool FRetired = false;
};
