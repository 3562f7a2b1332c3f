#pragma once

// Seeing a control's events without deriving from its class. Main thread only.

#include "platform/rtl/Method.h"

class QEvent;
class QWidget;

/// Setting the flag ends the event's way: no later hook gets it, nor the control if it hasn't had it yet.
using TControlHook = TMethodOf<QEvent&, bool&>;

enum THookOrder { hoBeforeMsg, hoAfterMsg };

/// Hooks of one order run in the order of their registration; one that is added meanwhile still gets the
/// current event. They end with the control or with their own object. While a control has hooks of the order
/// hoAfterMsg, event filters that were installed before its first hook no longer see its events.
/// False for an empty hook and for a control that is missing or being destroyed.
bool RegisterWndProcHook(QWidget* control, const TControlHook& hook, THookOrder order);
/// False when the control has no hooks at all.
bool UnRegisterWndProcHook(QWidget* control, const TControlHook& hook, THookOrder order);
