#pragma once

#include "platform/rtl/Component.h"
#include "platform/rtl/StringList.h"

#include <QWidget>

/// Sender, the place of the drop within the target, and the names of the files.
using TDropEvent = TMethodOf<QObject*, QPoint, const QStringList&>;

/// Lets a control take files that are dropped on it from the desktop; other things that are dragged reach the
/// control as before. OnDrop is raised after the drop has ended, because the program that the files come from
/// hangs until then. Main thread only.
class TDragDrop : public TComponent {
    Q_OBJECT
    Q_PROPERTY(bool AcceptDrag READ GetAcceptDrag WRITE SetAcceptDrag)
    Q_PROPERTY(QWidget* DropTarget READ GetDropTarget WRITE SetDropTarget)
    Q_PROPERTY(TDropEvent OnDrop MEMBER OnDrop)
public:
    explicit TDragDrop(QObject* owner = nullptr) : TComponent(owner) {}
    ~TDragDrop() override { Detach(); }

    TDropEvent OnDrop;
    /// When set, it gets the names of each drop.
    QPointer<TStringList> TargetStrings;

    bool GetAcceptDrag() const { return FAcceptDrag; }
    void SetAcceptDrag(bool value);
    QWidget* GetDropTarget() const { return FDropTarget; }
    void SetDropTarget(QWidget* value);
    /// Of the last drop.
    const QStringList& GetFiles() const { return FFiles; }

private:
    void Attach();
    void Detach();
    void Hook(QEvent& event, bool& handled);
    void Dropped(QPoint position, const QStringList& files);

    QPointer<QWidget> FDropTarget;
    /// Where the events arrive while files are accepted: the target, or its viewport.
    QPointer<QWidget> FReceiver;
    QStringList FFiles;
    bool FAcceptDrag = false;
    bool FReceiverAcceptedDrops = false;
};
