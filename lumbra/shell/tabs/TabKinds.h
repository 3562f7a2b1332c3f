#pragma once

#include "platform/rtl/Rtti.h"

class TLumbraMainViewModel;
class TViewModel;

enum class TTabOpening { AtStart, OnDemand };

/// One kind of document tab. While its class has no view factory it is neither opened nor offered.
struct TTabKind {
    TClass Class;
    /// The command that shows it.
    const char* ActionName;
    TTabOpening Opening;
    std::unique_ptr<TViewModel> (*Create)(TLumbraMainViewModel& main);
};

/// In the order in which the tabs stand at the start.
const std::vector<TTabKind>& TabKinds();
