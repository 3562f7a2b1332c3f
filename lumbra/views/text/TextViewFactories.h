#pragma once

#include "lumbra/schema/viewmodels/DDLViewModel.h"
#include "lumbra/shell/tabs/SchemaViewModel.h"
#include "lumbra/views/common/TabViewFactory.h"
#include "lumbra/views/text/TextViews.h"

/// Ties the DDL tab to the selected object.
/// The view, which remembers it, decides whether the text is formatted.
class TLumbraDDLViewFactory : public TTabViewFactory<TLumbraDDLViewModel, TLumbraDDLView> {
protected:
    void Bind(TLumbraDDLViewModel& viewModel, TLumbraDDLView& view, TLumbraMainViewModel& main) const override;
};

/// Ties the Schema tab to the current database.
class TLumbraSchemaViewFactory : public TTabViewFactory<TLumbraSchemaViewModel, TLumbraSchemaView> {
protected:
    void Bind(TLumbraSchemaViewModel& viewModel, TLumbraSchemaView& view, TLumbraMainViewModel& main) const override;
};
