#pragma once

#include "lumbra/ui/editor/SynEdit.h"

/// Tells a report what there is to print of an editor, which it doesn't own and may outlive.
class TdxCustomSynEditReportLink {
public:
    explicit TdxCustomSynEditReportLink(TCustomSynEdit* editor = nullptr) : FEditor(editor) {}

    TCustomSynEdit* GetSynEdit() const { return FEditor; }
    void SetSynEdit(TCustomSynEdit* value) { FEditor = value; }
    /// None without an editor.
    QStringList GetStrings() const;

private:
    QPointer<TCustomSynEdit> FEditor;
};

/// The link that reports use for a `TSynEdit`.
class TdxSynEditReportLink : public TdxCustomSynEditReportLink {
public:
    using TdxCustomSynEditReportLink::TdxCustomSynEditReportLink;
};
