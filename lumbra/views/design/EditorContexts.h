#pragma once

#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/ui/objecteditor/Context.h"

/// What the rules of all designers have in common: the lists of their dialogs offer what fits the edited item.
/// A designer shares its context with the dialogs that it opens. Main thread only.
class TDesignEditorContext : public TObjectEditorContext {
public:
    explicit TDesignEditorContext(const TMetadataList& databases) : FDatabases(&databases) {}

    std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass) override;
    int GetValidatorRows() const override { return 2; }

private:
    /// A new design belongs to no database yet, and gets its choices from the current one.
    QPointer<const TMetadataList> FDatabases;
};

/// The rules of the table designer.
/// A table needs a column, and no two columns may have one name.
class TSQLiteTableEditorContext : public TDesignEditorContext {
public:
    using TDesignEditorContext::TDesignEditorContext;

    void Validate(QObject* source, TStringList& errors) override;
};

// Only SQLite can judge a query or the arguments of a module.
using TSQLiteViewEditorContext = TDesignEditorContext;
using TSQLiteVirtualTableEditorContext = TDesignEditorContext;
