#include "lumbra/shell/commands/CommandGroup.h"
#include "lumbra/shell/commands/FileCommands.h"
#include "lumbra/shell/commands/HelpCommands.h"
#include "lumbra/shell/commands/OptionsCommand.h"
#include "lumbra/shell/commands/RecordCommands.h"
#include "lumbra/shell/commands/SearchCommands.h"
#include "lumbra/shell/commands/TabCommands.h"
#include "lumbra/shell/commands/TextCommands.h"
#include "lumbra/shell/commands/TransferCommand.h"
#include "lumbra/shell/objects/ObjectCommands.h"
#include "lumbra/shell/objects/TransactionCommands.h"
#include "lumbra/shell/updates/UpdateCommand.h"

TCommandGroups CreateCommandGroups(TLumbraMainViewModel& main)
{
    TCommandGroups groups;
    groups.push_back(std::make_unique<TFileCommands>(main));
    groups.push_back(std::make_unique<TTabCommands>(main));
    groups.push_back(std::make_unique<TObjectCommands>(main));
    groups.push_back(std::make_unique<TTransactionCommands>(main));
    groups.push_back(std::make_unique<TTextCommands>(main));
    groups.push_back(std::make_unique<TRecordCommands>(main));
    groups.push_back(std::make_unique<TSearchCommands>(main));
    groups.push_back(std::make_unique<TTransferCommand>(main));
    groups.push_back(std::make_unique<TOptionsCommand>(main));
    groups.push_back(std::make_unique<THelpCommands>(main));
    groups.push_back(std::make_unique<TUpdateCommand>(main));
    return groups;
}
