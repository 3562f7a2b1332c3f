#include "lumbra/ui/forms/WndProcHook.h"

#include "platform/rtl/Guard.h"

#include <QEvent>
#include <QWidget>

#include <algorithm>

namespace {

/// The hooks of one control, which owns this object.
class THookInfos : public QObject {
public:
    explicit THookInfos(QWidget& control) : QObject(&control) {}

    static THookInfos* Find(const QWidget& control)
    {
        for (QObject* child : control.children()) {
            if (auto* infos = dynamic_cast<THookInfos*>(child))
                return infos;
        }
        return nullptr;
    }

    bool HasHooks() const { return HasHooks(hoBeforeMsg) || HasHooks(hoAfterMsg); }

    void Add(const TControlHook& hook, THookOrder order)
    {
        if (FDispatchDepth == 0)
            FChains[order].removeIf([](const TControlHook& each) { return !each; });
        if (!HasHooks())
            parent()->installEventFilter(this);
        FChains[order].append(hook);
    }

    void Remove(const TControlHook& hook, THookOrder order)
    {
        // Emptied, not erased: dispatches under way count positions.
        if (const qsizetype index = FChains[order].indexOf(hook); index >= 0)
            FChains[order][index] = nullptr;
        if (!HasHooks())
            parent()->removeEventFilter(this);
    }

protected:
    bool eventFilter(QObject* control, QEvent* event) override
    {
        const QPointer<THookInfos> self = this;
        ++FDispatchDepth;
        bool handled = Run(hoBeforeMsg, *event);
        if (!handled && HasHooks(hoAfterMsg)) {
            // A filter only ever runs before the control, so it has to deliver the event itself.
            control->event(event);
            if (self)
                Run(hoAfterMsg, *event);
            handled = true;
        }
        if (self)
            --FDispatchDepth;
        return handled;
    }

private:
    bool HasHooks(THookOrder order) const
    {
        return std::ranges::any_of(FChains[order], [](const TControlHook& hook) { return bool(hook); });
    }

    /// True when the event's way has ended, also because a hook freed the control.
    bool Run(THookOrder order, QEvent& event)
    {
        const QPointer<THookInfos> self = this;
        bool handled = false;
        for (qsizetype index = 0; self && !handled && index < FChains[order].size(); ++index)
            Guard([&] { FChains[order][index](event, handled); });
        return handled || !self;
    }

    QList<TControlHook> FChains[2];
    int FDispatchDepth = 0;
};

} // namespace

bool RegisterWndProcHook(QWidget* control, const TControlHook& hook, THookOrder order)
{
    if (!control || IsDestroying(control) || !hook)
        return false;
    THookInfos* infos = THookInfos::Find(*control);
    (infos ? infos : new THookInfos(*control))->Add(hook, order);
    return true;
}

bool UnRegisterWndProcHook(QWidget* control, const TControlHook& hook, THookOrder order)
{
    THookInfos* infos = control ? THookInfos::Find(*control) : nullptr;
    if (!infos || !infos->HasHooks())
        return false;
    infos->Remove(hook, order);
    return true;
}
