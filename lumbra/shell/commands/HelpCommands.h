#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

class QUrl;

/// The Help menu. The desktop shows pages and writes mail; a command whose page or address is missing stays hidden.
class THelpCommands : public TCommandGroup {
public:
    explicit THelpCommands(TLumbraMainViewModel& main);

private:
    void AnswerWithAddress(const QString& actionName, const QUrl& address);
    void ShowAboutBox();
};
