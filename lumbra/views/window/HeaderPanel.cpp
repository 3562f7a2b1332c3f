#include "lumbra/views/window/HeaderPanel.h"

#include "lumbra/ui/controls/UxGuide.h"

#include <QBoxLayout>

QString ShortenPath(const QString& description, const QFontMetrics& metrics, int width)
{
    const qsizetype root = description.indexOf(u'/');
    QString text = description;
    for (qsizetype slash = root; metrics.horizontalAdvance(text) > width;) {
        slash = description.indexOf(u'/', slash + 1);
        if (slash < 0)
            break;
        text = description.first(root) + "..." + description.sliced(slash);
    }
    return text;
}

THeaderPanel::THeaderPanel(QWidget* parent) : TControl(parent)
{
    const IUxGuide& guide = GetUxGuide();
    // A long name is cut, and never widens the window.
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    FFile->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    FFile->OnResize = {this, [this](QObject*) { FitFileLabel(); }};
    FItem->hide();

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(guide.GetSpacingTextLabelHorz(), 0, guide.GetSpacingTextLabelHorz(), 0);
    row->setSpacing(2 * guide.GetSpacingUnrelatedControlsHorz());
    for (TZentLabel* label : {FDatabase, FItem, FFile, FDriver})
        row->addWidget(label, label == FFile ? 1 : 0);
}

void THeaderPanel::SetItemLabelCaption(const QString& value)
{
    // The name of a table may hold line breaks.
    FItem->setText(value.simplified());
    FItem->setVisible(!value.isEmpty());
}

void THeaderPanel::SetFileDescription(const QString& value)
{
    FFile->SetHint(value);
    FitFileLabel();
}

void THeaderPanel::FitFileLabel()
{
    FFile->setText(ShortenPath(GetFileDescription(), FFile->fontMetrics(), FFile->width()));
}
