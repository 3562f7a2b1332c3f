#pragma once

#include "lumbra/ui/editor/SynEdit.h"

#include <QPageLayout>

/// Tells a report what there is to print of an editor, which it doesn't own and may outlive.
class TdxCustomSynEditReportLink {
public:
    explicit TdxCustomSynEditReportLink(TCustomSynEdit* editor = nullptr) : FEditor(editor) {}

    TCustomSynEdit* GetSynEdit() const { return FEditor; }
    void SetSynEdit(TCustomSynEdit* value) { FEditor = value; }
    /// None without an editor.
    QStringList GetStrings() const;

    /// In a report made of several controls, the width in pixels of the room that this one gets.
    void SetSiteWidth(std::optional<int> value) { FSiteWidth = value; }
    /// In pixels of that resolution.
    int GetTextWidth(const QPageLayout& page, int dotsPerInch) const;

private:
    QPointer<TCustomSynEdit> FEditor;
    std::optional<int> FSiteWidth;
};

/// The link that reports use for a `TSynEdit`.
class TdxSynEditReportLink : public TdxCustomSynEditReportLink {
public:
    using TdxCustomSynEditReportLink::TdxCustomSynEditReportLink;
};
