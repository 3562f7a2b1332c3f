#include "lumbra/views/builder/QueryBuilderView.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/views/common/Margins.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

TLumbraQueryBuilderView::TLumbraQueryBuilderView(QWidget* parent)
    : TViewPanel(parent), FQueryBuilder(new TZentQueryBuilder(this))
{
    FillParent(*FQueryBuilder);
    FQueryBuilder->OnChange = {this, &TLumbraQueryBuilderView::BuilderChange};
    FQueryBuilder->OnPopupMenuCompleted = {this, &TLumbraQueryBuilderView::CompletePopupMenu};
    FMetrics.Add(this, {this, [this](QObject*) { ApplySmallestMargins(*layout()); }});
}

void TLumbraQueryBuilderView::SetLayout(const QString& value)
{
    if (std::exchange(FLayout, value) != value)
        QueueReload();
}

void TLumbraQueryBuilderView::SetCurrentMetadata(TDLSQLiteMetadata* value)
{
    FMetadataEnd.Watch(value, [this] { SetCurrentMetadata(nullptr); });
    if (std::exchange(FCurrentMetadata, value) != value)
        QueueReload();
}

void TLumbraQueryBuilderView::MetadataAfterRefresh(QObject* Sender)
{
    if (Sender == FCurrentMetadata && FCurrentMetadata->GetModified())
        QueueReload();
}

void TLumbraQueryBuilderView::LoadIntoSQLBuilder(QObject*, const QString& SQL)
{
    ReloadIfPending();
    FQueryBuilder->SetSQL(ReplaceBackticks(SQL));
}

void TLumbraQueryBuilderView::QueueReload()
{
    FReloadPending = true;
    FAsync->DoLater({this, &TLumbraQueryBuilderView::ReloadIfPending}, toIfNotQueued);
}

void TLumbraQueryBuilderView::ReloadIfPending()
{
    if (!std::exchange(FReloadPending, false))
        return;
    GetProgress().DoProgress(Localize("Refreshing query builder metadata"), 0, 0);
    FQueryBuilder->RefreshMetadata(TZentSQLiteMetadataProvider(FCurrentMetadata));
    GetProgress().DoProgress(Localize("Finished refreshing query builder metadata"), 0, 0);
    Guard([this] { FQueryBuilder->SetLayoutSQL(FLayout); });
    UpdateSQL();
}

void TLumbraQueryBuilderView::BuilderChange(QObject*)
{
    // The builder still shows a diagram that must not take the place of the stored one.
    if (FReloadPending)
        return;
    FLayout = FQueryBuilder->GetLayoutSQL();
    OnLayoutChange(this);
    UpdateSQL();
}

void TLumbraQueryBuilderView::UpdateSQL()
{
    const QString& built = FQueryBuilder->GetSQL();
    const QString sql = built.isEmpty() ? built : TSQLiteParser::GetParser(built)->PostProcessBuilderOutput();
    if (std::exchange(FSQL, sql) != sql)
        OnSQLChange(this);
}

void TLumbraQueryBuilderView::CompletePopupMenu(QObject*)
{
    if (!FCurrentMetadata)
        return;
    TPopupMenu& menu = FQueryBuilder->PopupMenu();
    menu.addSeparator();
    for (QAction* command : {QueryBuilderBuildSQL, QueryBuilderBuildAndExecuteSQL}) {
        if (command)
            menu.addAction(command);
    }
    menu.addSeparator();
    FQueryBuilder->PopupMenuAddItem(Localize("Rearrange layout"), [this] { FQueryBuilder->RearrangeLayout(); });
}
