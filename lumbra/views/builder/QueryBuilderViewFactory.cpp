#include "lumbra/views/builder/QueryBuilderViewFactory.h"

#include "lumbra/shell/commands/ActionStates.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "platform/ui/Form.h"

void TLumbraQueryBuilderViewFactory::Bind(TLumbraQueryBuilderViewModel& viewModel, TLumbraQueryBuilderView& view,
                                          TLumbraMainViewModel& main) const
{
    BindProperties(&view, &viewModel, {"SQL"}, "OnSQLChange");
    BindProperties(&viewModel, &view, {"Layout"});
    BindProperties(&view, &viewModel, {"Layout"}, "OnLayoutChange");
    BindProperties(main.GetMetadataList(), &viewModel, {"CurrentMetadata"});
    BindProperties(main.GetMetadataList(), &view, {"CurrentMetadata"});
    BindProperties(&main.Settings(), view.GetQueryBuilder(), {{"ApplicationFont", "Font"}});
    BindProperties(&main.Settings(), &view.GetQueryBuilder()->PopupMenu(), {{"MenuFont", "Font"}});
    BindEvents(main.GetMetadataList(), &view, {{"AfterRefresh", "MetadataAfterRefresh"}});

    const TForm& form = *TForm::Of(&view);
    view.QueryBuilderBuildSQL = &FindAction(form, "acBuildSQL");
    view.QueryBuilderBuildAndExecuteSQL = &FindAction(form, "acBuildAndExecuteSQL");
    viewModel.AddObserver({&main, [&main](QObject*, const QString&) { main.RequestEnableActions(); }});
}
