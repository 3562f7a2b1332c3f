#include "lumbra/shell/commands/FileCommands.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/common/Files.h"
#include "lumbra/shell/common/Installation.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/Extensions.h"
#include "lumbra/shell/dialogs/AliasDialogs.h"
#include "lumbra/shell/tools/extensions/ExtensionOptions.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QFileInfo>

TFileCommands::TFileCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    Answer("acFileNew", [this] { NewDatabase(); });
    Answer("acFileNewMemory", [&main] { main.Opener().OpenDatabaseFile(MemoryDatabaseName); });
    Answer("acFileOpen", [this] { OpenDatabase(); });
    if (const QString demo = FindInstalledFile("Data/dbdemos.db3"); !demo.isEmpty())
        Answer("acFileOpenDemo", [&main, demo] { main.Opener().OpenDatabaseFile(WritableCopyOf(demo)); });
    AnswerWithDatabase("acFileClose", &TFileCommands::CloseDatabase);
    Answer("acFileCloseAll", [this] { CloseAllDatabases(); });
    AnswerWithDatabase("acFileRenameAlias", &TFileCommands::RenameAlias);
    AnswerWithDatabase("acFileAttach", &TFileCommands::Attach);
    AnswerWithDatabase("acFileDetach", &TFileCommands::Detach);
    Answer("acLoadExtension", [this] { LoadExtension(); });
    Answer("acUnloadExtension", [&main] {
        Assert(main.GetCurrentExtension() != nullptr);
        main.Extensions().UnloadExtension(*main.GetCurrentExtension());
    });
    Answer("acFileExit", [&main] { main.OnClose(&main); });
}

void TFileCommands::LoadExtension()
{
    TExtensionOptions options;
    if (ObjectEditorClass().EditObject(&options, std::make_shared<TExtensionOptionsContext>()))
        FMain.Extensions().LoadExtension({options.GetFileName(), options.GetEntryPoint()},
                                         options.GetAuto() ? TExtensionScope::Auto : TExtensionScope::CurrentDatabase);
}

std::optional<QString> TFileCommands::AskForDatabase(TOpenOptions options) const
{
    const QString folderKey = "LastDatabaseFolder";
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    if (!(options & ofFileMustExist)) {
        dialog->SetTitle(Localize("New Database"));
        dialog->SetIsSaveDialog(true);
    }
    dialog->SetDefaultExt(".db3");
    dialog->SetFilter(BuildDatabaseFileFilter());
    dialog->SetInitialDir(FMain.Settings().GetValues(folderKey));
    dialog->SetOptions(dialog->GetOptions() | options);
    if (!dialog->Execute())
        return std::nullopt;
    FMain.Settings().SetValues(folderKey, QFileInfo(dialog->GetFileName()).absolutePath());
    return dialog->GetFileName();
}

void TFileCommands::NewDatabase()
{
    const std::optional<QString> fileName = AskForDatabase({});
    if (!fileName)
        return;
    if (QFileInfo::exists(*fileName))
        throw Exception(Localize("File already exists:") + u' ' + *fileName);
    QFile file(*fileName);
    OpenFile(file, QIODevice::WriteOnly | QIODevice::NewOnly);
    file.close();
    FMain.Opener().OpenDatabaseFile(*fileName);
}

void TFileCommands::OpenDatabase()
{
    if (const std::optional<QString> fileName = AskForDatabase(ofFileMustExist))
        FMain.Opener().OpenDatabaseFile(*fileName);
}

void TFileCommands::CloseDatabase(TDLSQLiteMetadata& metadata)
{
    if (!ConfirmDisconnect(*FMain.GetViewModels(), {&metadata}))
        return;
    FMain.Settings().GetColumnsCache()->ClearAlias(metadata.GetAliasName());
    FMain.GetMetadataList()->SetCurrentMetadata(&metadata);
    FMain.GetMetadataList()->CloseCurrentDatabase();
}

void TFileCommands::CloseAllDatabases()
{
    if (!ConfirmDisconnect(*FMain.GetViewModels(), AllOf(*FMain.GetMetadataList())))
        return;
    FMain.Settings().GetColumnsCache()->Clear();
    FMain.GetMetadataList()->CloseAllDatabases();
}

void TFileCommands::RenameAlias(TDLSQLiteMetadata& metadata)
{
    const std::optional<QString> alias = PickAlias(metadata.GetAliasName(), FMain.Opener().GetAliases());
    if (!alias || *alias == metadata.GetAliasName())
        return;
    FMain.Settings().GetColumnsCache()->RenameAlias(metadata.GetAliasName(), *alias);
    FMain.GetMetadataList()->RenameAlias(metadata, *alias);
}

void TFileCommands::Attach(TDLSQLiteMetadata& metadata)
{
    if (const std::optional<QString> fileName = AskForDatabase(ofFileMustExist))
        FMain.Opener().AttachDatabaseFile(*metadata.GetDatabase(), *fileName);
}

void TFileCommands::Detach(TDLSQLiteMetadata& metadata)
{
    const std::optional<QString> alias = SelectAttachedDatabase(AttachedSchemaNames(*metadata.GetDatabase()));
    if (alias && ConfirmDetach(*metadata.GetDatabase(), *alias))
        metadata.GetDatabase()->Detach(QuoteName(*alias));
}
