#pragma once

#include "lumbra/views/completion/Proposals.h"
#include "lumbra/views/completion/Rules.h"

namespace Completion {

/// Appends the commands, keywords, type names and pragmas that stand for these token types.
void AddFixedWords(const TTokenTypes& types, QList<TProposalItem>& items);

} // namespace Completion
