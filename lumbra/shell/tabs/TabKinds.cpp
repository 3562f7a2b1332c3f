#include "lumbra/shell/tabs/TabKinds.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/schema/viewmodels/DesignViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/shell/log/LogViewModel.h"
#include "lumbra/shell/sql/DotCommands.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/shell/tabs/QueryBuilderViewModel.h"
#include "lumbra/shell/tabs/SchemaViewModel.h"
#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"
#include "lumbra/shell/tools/properties/DbPropertiesViewModel.h"
#include "lumbra/sql/Tokenizer.h"
#include "lumbra/sqlite/statements/StatementInfo.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QSet>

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

/// From its first word on, and without the semicolon.
QStringView BareStatement(QStringView entry)
{
    const auto first = TTokenScanner(entry).Next();
    const QStringView statement = first ? QStringView(first->Text.begin(), entry.end()) : entry;
    return statement.endsWith(u';') ? statement.chopped(1).trimmed() : statement;
}

/// Of an INSERT, UPDATE, DELETE or DROP TABLE: the first name in it, without that of a schema.
QString TableOf(QStringView statement)
{
    static const QStringList before{"insert", "replace", "update", "delete",   "or",    "abort", "fail",  "ignore",
                                    "into",   "from",    "drop",   "rollback", "table", "if",    "exists"};
    TTokenScanner scanner(statement);
    auto name = scanner.Next();
    while (name && !name->IsQuoted && before.contains(name->Text, Qt::CaseInsensitive))
        name = scanner.Next();
    if (const auto dot = scanner.Next(); dot && dot->TokenType == TTokenType::ttDot)
        name = scanner.Next();
    return name ? LowerCase(UnquoteIdentifier(name->Text.toString())) : QString();
}

/// Also where another statement of the script has been corrected since. Tables that the script makes anew, and what it
/// rolls back, are the same each time.
bool RepeatsChange(QStringView script, QStringView former)
{
    QSet<QStringView> changes;
    QSet<QStringView> beforeTransaction;
    QSet<QString> madeAnew;
    for (const QStringView entry : SplitScript(script)) {
        const TStatementInfo statement(entry.toString());
        if (statement.Command == scDropTable)
            madeAnew.insert(TableOf(entry));
        else if (statement.ChangesRows() && (madeAnew.isEmpty() || !madeAnew.contains(TableOf(entry))))
            changes.insert(BareStatement(entry));
        else if (statement.Command == scBegin)
            beforeTransaction = changes;
        else if (statement.Command == scRollback && statement.SavepointName.isEmpty())
            changes = beforeTransaction;
    }
    // The former script may be a long dump, which takes its time to split.
    return !changes.isEmpty() && std::ranges::any_of(SplitScript(former), [&](QStringView entry) {
        return changes.contains(BareStatement(entry));
    });
}

/// Whoever writes a SELECT below his UPDATE wants to see what that has done, and not to raise all prices a second time.
/// F5 among the rows is mostly meant to show them anew.
bool ConfirmRepetition(const QString& script, TLumbraSQLViewModel& tab, const TLumbraMainViewModel& main)
{
    const QString& former = tab.GetChangingScript();
    const bool isAmongRows = main.GetCurrentDataSet() == &tab.Rows();
    const auto isMeant = [&] { return script.trimmed() == former.trimmed() || SplitScript(script).size() == 1; };
    return former.isEmpty() || (!isAmongRows && isMeant()) || !RepeatsChange(script, former) ||
           ConfirmLoss(Localize("A part of this script has changed records already, and would do so again. Run all of "
                                "it?") +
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
