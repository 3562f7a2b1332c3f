#include "lumbra/shell/tabs/TabKinds.h"

#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/shell/log/LogViewModel.h"
#include "lumbra/shell/sql/DotCommands.h"
#include "lumbra/shell/sql/RepeatedChange.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/shell/tabs/SchemaViewModel.h"
#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"
#include "lumbra/shell/tools/properties/DbPropertiesViewModel.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"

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

/// Whoever writes a SELECT below his UPDATE wants to see what that has done, and not to raise all prices a second time.
/// F5 among the rows is mostly meant to show them anew.
bool ConfirmRepetition(const QString& script, TLumbraSQLViewModel& tab, const TLumbraMainViewModel& main)
{
    const QString& former = tab.GetChangingScript();
    const bool isAmongRows = main.GetCurrentDataSet() == &tab.Rows();
    const auto isMeant = [&] { return tab.HasRunSinceStart(script) || SplitScript(script).size() == 1; };
    return former.isEmpty() || (!isAmongRows && isMeant()) || !RepeatsChange(script, former) ||
           ConfirmLoss(
               Localize("A part of this script may have changed records already, and would do so again. Run all "
                        "of it?") +
               "\n\n" + Localize("Ctrl+F5 runs only the statement at the cursor."));
}

std::unique_ptr<TViewModel> CreateSQLTab(TLumbraMainViewModel& main)
{
    auto tab = std::make_unique<TLumbraSQLViewModel>(main.Settings(), main.Settings(), main.Window());
    tab->OnConfirmRun = {
        &main, [&main, &tab = *tab](const QString& script, TDLSQLiteMetadata& database, bool& confirmed) {
            confirmed = ConfirmRepetition(script, tab, main) && ConfirmScript(script, *main.GetViewModels(), database);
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
