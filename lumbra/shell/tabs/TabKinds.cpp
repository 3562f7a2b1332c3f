#include "lumbra/shell/tabs/TabKinds.h"

#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/shell/log/LogViewModel.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/shell/tabs/SchemaViewModel.h"
#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"
#include "lumbra/shell/tools/properties/DbPropertiesViewModel.h"
#include "lumbra/ui/settings/Settings.h"

namespace {

using enum TTabOpening;

template <class Tab>
std::unique_ptr<TViewModel> CreatePlain(TLumbraMainViewModel&)
{
    return std::make_unique<Tab>();
}

std::unique_ptr<TViewModel> CreateDatabaseTab(TLumbraMainViewModel& main)
{
    auto tab = std::make_unique<TLumbraDbPropertiesViewModel>(main.Settings());
    tab->OnConnect = {&main, [&main](TDLSQLiteMetadata& database) { main.Opener().Connect(database); }};
    tab->OnPostRows = {&main,
                       [&main](TDLSQLiteMetadata& database) { PostTypedRows(*main.GetViewModels(), {&database}); }};
    return tab;
}

std::unique_ptr<TViewModel> CreateDataTab(TLumbraMainViewModel& main)
{
    return std::make_unique<TLumbraDataViewModel>(main.Settings(), *main.Settings().GetColumnsCache(), main.Window());
}

std::unique_ptr<TViewModel> CreateSQLTab(TLumbraMainViewModel& main)
{
    auto tab = std::make_unique<TLumbraSQLViewModel>(main.Settings(), main.Settings(), main.Window());
    tab->OnConfirmRun = {&main, [&main](const QString& script, TDLSQLiteMetadata& database, bool& confirmed) {
                             confirmed = ConfirmScript(script, *main.GetViewModels(), database);
                         }};
    return tab;
}

} // namespace

const std::vector<TTabKind>& TabKinds()
{
    static const std::vector<TTabKind> kinds{
        {TClass::Of<TLumbraDbPropertiesViewModel>(), "acViewDatabaseTab", AtStart, CreateDatabaseTab},
        {TClass::Of<TLumbraDataViewModel>(), "acViewDataTab", AtStart, CreateDataTab},
        {TClass::Of<TLumbraDDLViewModel>(), "acViewDDLTab", AtStart, CreatePlain<TLumbraDDLViewModel>},
        {TClass::Of<TLumbraDesignViewModel>(), "acViewDesignTab", AtStart, CreatePlain<TLumbraDesignViewModel>},
        {TClass::Of<TLumbraSQLViewModel>(), "acViewSQLTab", AtStart, CreateSQLTab},
        {TClass::Of<TLumbraLogViewModel>(), "acViewLogTab", OnDemand, CreatePlain<TLumbraLogViewModel>},
        {TClass::Of<TLumbraSchemaViewModel>(), "acViewSchemaTab", OnDemand, CreatePlain<TLumbraSchemaViewModel>},
        {TClass::Of<TLumbraQueryBuilderViewModel>(), "acViewQueryBuilderTab", OnDemand,
         CreatePlain<TLumbraQueryBuilderViewModel>},
        {TClass::Of<TLumbraExtensionsViewModel>(), "acViewExtensionsTab", OnDemand,
         CreatePlain<TLumbraExtensionsViewModel>},
    };
    return kinds;
}
