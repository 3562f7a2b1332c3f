#include "lumbra/views/design/DesignViewFactory.h"

#include "lumbra/schema/design/ConvertedValues.h"
#include "lumbra/shell/common/Breathing.h"
#include "lumbra/shell/databases/Confirmations.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/design/EditorContexts.h"
#include "platform/rtl/Localize.h"

namespace {

/// No later design brings the former values back, and nobody looks for texts among numbers or dates.
QString DescribeLosses(TDLSQLiteMetadata& owner, const TSQLiteTableInfo& table, const TSQLiteTableInfo& design)
{
    TDLSQLiteDatabase& database = *owner.GetDatabase();
    QStringList deleted, examples, unread;
    // No refresh meanwhile: it might free the table.
    owner.Update([&] {
        RunBreathing(database, [&] {
            deleted = FindDeletedValues(database, table, design);
            examples = FindConvertedValues(database, table, design);
            unread = FindUnreadTexts(database, table, design);
        });
    });
    QString losses;
    if (!deleted.isEmpty())
        losses += Localize("Values that would be deleted with their columns:") + u'\n' + deleted.join(u'\n') + "\n\n";
    if (!examples.isEmpty())
        losses += Localize("The new type would change stored values for good, for example:") + u'\n' +
                  examples.join(u'\n') + "\n\n";
    if (!unread.isEmpty())
        losses +=
            Localize("The new type can't read these values. They stay texts, and sums and sorting are wrong until "
                     "you type them again:") +
            u'\n' + unread.join(u'\n') + "\n\n";
    return losses;
}

void ConfirmValues(QObject* source, QObject* target)
{
    const auto* table = qobject_cast<TSQLiteTableInfo*>(source);
    const auto* design = qobject_cast<TSQLiteTableInfo*>(target);
    TDLSQLiteMetadata* owner = table && design ? GetOwningMetadata(source) : nullptr;
    if (!owner || !owner->GetDatabase())
        return;
    const QString losses = DescribeLosses(*owner, *table, *design);
    if (!losses.isEmpty() && !ConfirmLoss(losses + Localize("Apply the design?")))
        throw EAbort();
}

/// A row that is still being edited would later be posted by the old names of its columns.
void BeforeApply(TLumbraMainViewModel& main, QObject* sender, QObject* source, QObject* target)
{
    if (main.GetCurrentMetadata() && !ConfirmEditedRows(*main.GetViewModels(), {main.GetCurrentMetadata()}))
        throw EAbort();
    ConfirmValues(source, target);
    main.GetMetadataList()->EditorBeforeApplyChanges(sender, source, target);
}

/// A large table is copied, which may take minutes.
void Apply(TObjectDesignViewModel& viewModel, QObject* sender, QObject* source, QObject* target)
{
    const TDLSQLiteMetadata* current = viewModel.GetCurrentMetadata();
    const auto apply = [&] { viewModel.EditorApply(sender, source, target); };
    if (current && current->GetDatabase())
        RunBreathing(*current->GetDatabase(), apply);
    else
        apply();
}

template <class Context>
void BindDesigner(TObjectDesignViewModel& viewModel, TLumbraObjectDesignView& view, TLumbraMainViewModel& main,
                  const QString& identifier)
{
    TMetadataList* databases = main.GetMetadataList();
    view.Initialize(viewModel.GetSourceClass(), std::make_shared<Context>(*databases), identifier);
    BindProperties(&viewModel, &view, {"Source", "Visible"});
    BindProperties(&view, &viewModel, {"Target"}, "OnChange");
    BindProperties(databases, &viewModel, {"CurrentMetadata"});
    view.BeforeApplyChanges = {&main, [&main](QObject* sender, QObject* source, QObject* target) {
                                   BeforeApply(main, sender, source, target);
                               }};
    BindEvents(&view, databases, {{"AfterApplyChanges", "EditorAfterApplyChanges"}});
    view.OnApplyChanges = {&viewModel, [&viewModel](QObject* sender, QObject* source, QObject* target) {
                               Apply(viewModel, sender, source, target);
                           }};
    BindEvents(&view, &main, {{"OnCancelChanges", "EditorCancelChanges"}});
    BindEvents(&view, view.parent(), {{"OnTypingChange", "DesignerTypingChange"}});
    BindEvents(&viewModel, &view, {{"OnResetTab", "ResetTab"}});
    BindEvents(databases, &view, {{"AfterRefresh", "MetadataAfterRefresh"}});
}

} // namespace

void TLumbraDesignViewFactory::Bind(TLumbraDesignViewModel& viewModel, TLumbraDesignView& view,
                                    TLumbraMainViewModel& main) const
{
    FViews.InitializeView(*viewModel.GetTableDesignViewModel(), view);
    FViews.InitializeView(*viewModel.GetViewDesignViewModel(), view);
    FViews.InitializeView(*viewModel.GetVirtualTableDesignViewModel(), view);
    BindProperties(main.GetMetadataList(), &viewModel, {{"CurrentObject", "SourceObject"}});
    BindProperties(&viewModel, &view, {{"Modified", "DesignModified"}});
    BindProperties(&view, &main, {{"Modified", "DesignModified"}}, "OnModifiedChange");
}

void TLumbraTableDesignViewFactory::Bind(TLumbraTableDesignViewModel& viewModel, TLumbraObjectDesignView& view,
                                         TLumbraMainViewModel& main) const
{
    BindDesigner<TSQLiteTableEditorContext>(viewModel, view, main, "TableDesign");
    BindProperties(&main.Settings(), &view, {"ShowConstraintNames"});
}

void TLumbraViewDesignViewFactory::Bind(TLumbraViewDesignViewModel& viewModel, TLumbraObjectDesignView& view,
                                        TLumbraMainViewModel& main) const
{
    BindDesigner<TSQLiteViewEditorContext>(viewModel, view, main, "ViewDesign");
}

void TLumbraVirtualTableDesignViewFactory::Bind(TLumbraVirtualTableDesignViewModel& viewModel,
                                                TLumbraObjectDesignView& view, TLumbraMainViewModel& main) const
{
    BindDesigner<TSQLiteVirtualTableEditorContext>(viewModel, view, main, "VirtualTableDesign");
}
