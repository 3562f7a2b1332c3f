#include "lumbra/shell/commands/TransferCommand.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/ShellServices.h"
#include "platform/data/DataSet.h"

TTransferCommand::TTransferCommand(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    if (TryGetService<IDataTransferWizard>())
        Answer("acDataTransferWizard", [this] { ShowWizard(); });
}

void TTransferCommand::ShowWizard()
{
    // The row that is being edited belongs to what is exported, and an import may replace its table.
    if (TDataSet* rows = FMain.GetCurrentDataSet(); rows && rows->GetActive())
        rows->CheckBrowseMode();
    const std::shared_ptr<IDataTransferWizard> wizard = GetService<IDataTransferWizard>();
    wizard->SetMetadataList(FMain.GetMetadataList());
    wizard->Execute();
}
