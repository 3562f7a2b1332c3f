#include "lumbra/ui/forms/DragDrop.h"

#include "lumbra/ui/forms/WndProcHook.h"
#include "platform/rtl/Guard.h"

#include <QAbstractScrollArea>
#include <QDropEvent>
#include <QMimeData>
#include <QTimer>
#include <QUrl>

namespace {

QStringList LocalFilesOf(const QMimeData& data)
{
    QStringList files;
    for (const QUrl& url : data.urls()) {
        if (url.isLocalFile())
            files.append(url.toLocalFile());
    }
    return files;
}

} // namespace

void TDragDrop::SetAcceptDrag(bool value)
{
    Detach();
    FAcceptDrag = value;
    Attach();
}

void TDragDrop::SetDropTarget(QWidget* value)
{
    Detach();
    FDropTarget = value;
    Attach();
}

void TDragDrop::Attach()
{
    if (!FAcceptDrag || !FDropTarget)
        return;
    const auto* scrollArea = qobject_cast<QAbstractScrollArea*>(FDropTarget);
    FReceiver = scrollArea ? scrollArea->viewport() : FDropTarget.data();
    FReceiverAcceptedDrops = FReceiver->acceptDrops();
    FReceiver->setAcceptDrops(true);
    RegisterWndProcHook(FReceiver, {this, &TDragDrop::Hook}, hoBeforeMsg);
}

void TDragDrop::Detach()
{
    if (!FReceiver)
        return;
    UnRegisterWndProcHook(FReceiver, {this, &TDragDrop::Hook}, hoBeforeMsg);
    FReceiver->setAcceptDrops(FReceiverAcceptedDrops);
    FReceiver = nullptr;
}

void TDragDrop::Hook(QEvent& event, bool& handled)
{
    if (event.type() != QEvent::DragEnter && event.type() != QEvent::DragMove && event.type() != QEvent::Drop)
        return;
    auto& drag = static_cast<QDropEvent&>(event);
    const QStringList files = LocalFilesOf(*drag.mimeData());
    if (files.isEmpty())
        return;
    // Never the "move" that Shift proposes: a file manager would delete the files afterwards.
    drag.setDropAction(Qt::CopyAction);
    drag.setAccepted(drag.dropAction() != Qt::MoveAction);
    handled = true;
    if (event.type() == QEvent::Drop) {
        const QPoint position = FReceiver->mapTo(FDropTarget, drag.position().toPoint());
        QTimer::singleShot(0, this, [this, position, files] { Guard([&] { Dropped(position, files); }); });
    }
}

void TDragDrop::Dropped(QPoint position, const QStringList& files)
{
    FFiles = files;
    if (TargetStrings)
        TargetStrings->SetLines(files);
    OnDrop(this, position, files);
}
