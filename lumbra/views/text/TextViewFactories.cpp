#include "lumbra/views/text/TextViewFactories.h"

#include "lumbra/ui/settings/HighlighterList.h"
#include "lumbra/ui/settings/Settings.h"

void TLumbraDDLViewFactory::Bind(TLumbraDDLViewModel& viewModel, TLumbraDDLView& view, TLumbraMainViewModel& main) const
{
    BindProperties(&view, &viewModel, {"ShowFormatted"}, "OnFormatSQLChange");
    BindProperties(&viewModel, &view, {{"DDL", "Text"}});
    BindEditor(*view.GetSynMemo(), main);
    BindProperties(main.GetMetadataList(), &viewModel, {"CurrentObject", "CurrentMetadata"});
    BindEvents(main.GetMetadataList(), &viewModel, {{"AfterRefresh", "MetadataAfterRefresh"}});
    BindEvents(&GlobalHighlighters(), &view, {{"OnChange", "HighlightersChange"}});
}

void TLumbraSchemaViewFactory::Bind(TLumbraSchemaViewModel& viewModel, TLumbraSchemaView& view,
                                    TLumbraMainViewModel& main) const
{
    BindProperties(&viewModel, &view, {{"Schema", "Text"}});
    BindProperties(&main.Settings(), view.GetSynMemo(), {{"EditorFont", "Font"}});
    BindProperties(main.GetMetadataList(), &viewModel, {"CurrentMetadata"});
    BindEvents(main.GetMetadataList(), &viewModel, {{"AfterRefresh", "MetadataAfterRefresh"}});
}
