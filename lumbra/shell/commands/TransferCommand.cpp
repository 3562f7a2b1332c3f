#include "lumbra/shell/commands/TransferCommand.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/shell/databases/TypedRows.h"

TTransferCommand::TTransferCommand(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    if (TryGetService<IDataTransferWizard>())
        Answer("acDataTransferWizard", [this] { ShowWizard(); });
}

void TTransferCommand::ShowWizard()
{
    // The rows that are being edited belong to what is exported, and an import may replace their tables.
    if (TDLSQLiteMetadata* database = FMain.GetCurrentMetadata())
        PostTypedRows(*FMain.GetViewModels(), {database});
    const std::shared_ptr<IDataTransferWizard> wizard = GetService<IDataTransferWizard>();
    wizard->SetMetadataList(FMain.GetMetadataList());
    wizard->Execute();
}
