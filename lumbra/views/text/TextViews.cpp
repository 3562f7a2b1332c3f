#include "lumbra/views/text/TextViews.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/common/Margins.h"
#include "lumbra/views/common/Popups.h"
#include "lumbra/views/window/TabPages.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QLayout>

namespace {

const QString FormatKey = "FormatSQL";

} // namespace

TReadOnlyTextView::TReadOnlyTextView(QWidget* parent) : TViewPanel(parent), FSynMemo(new TZentSynMemo(this))
{
    CheckedCast<TZentTabSheet>(parent)->SetTag(TTabPages::AlwaysAllowedTag);
    TSynGutter gutter = FSynMemo->GetGutter();
    gutter.ShowLineNumbers = true;
    gutter.DigitCount = 10;
    FSynMemo->SetGutter(gutter);
    FSynMemo->SetReadOnly(true);
    FSynMemo->SetPopupMenu(&GetTextPopup());
    FillParent(*FSynMemo);
    FMetrics.Add(this, {this, [this](QObject*) { ApplySmallestMargins(*layout()); }});
}

TLumbraDDLView::TLumbraDDLView(QWidget* parent)
    : TReadOnlyTextView(parent), FFormatSQL(new TZentCheckBox(Localize("Format SQL"), this))
{
    auto* highlighter = new TZentSynSQLiteSyn;
    highlighter->setParent(GetSynMemo());
    GetSynMemo()->SetHighlighter(highlighter);
    GetSynMemo()->ApplyTheme();

    layout()->addWidget(FFormatSQL);
    layout()->setAlignment(FFormatSQL, Qt::AlignLeft);
    SetShowFormatted(TryStrToBool(GetKeyValueSettings()->GetValues(FormatKey)).value_or(false));
    FFormatSQL->OnClick = {this, &TLumbraDDLView::FormatSQLClick};
}

bool TLumbraDDLView::GetShowFormatted() const
{
    return FFormatSQL->isChecked();
}

void TLumbraDDLView::SetShowFormatted(bool value)
{
    FFormatSQL->setChecked(value);
}

void TLumbraDDLView::FormatSQLClick(QObject*)
{
    GetKeyValueSettings()->SetValues(FormatKey, GetShowFormatted() ? "-1" : "0");
    OnFormatSQLChange(this);
}

void TLumbraDDLView::HighlightersChange(QObject*)
{
    GetSynMemo()->ApplyTheme();
}
