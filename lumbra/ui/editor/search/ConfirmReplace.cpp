#include "lumbra/ui/editor/search/ConfirmReplace.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Labels.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"

#include <QBoxLayout>
#include <QScreen>

TConfirmReplaceDialog::TConfirmReplaceDialog(QWidget* owner)
    : TMessageWindow(Localize("Confirm replace"), owner), FConfirmationLabel(new TZentLabel)
{
    constexpr QSize imageSize(80, 64);
    constexpr QSize pictureSize(32, 32);
    SetPosition(TFormPosition::Designed);

    auto* image = new QLabel;
    image->setFixedSize(imageSize);
    image->setAlignment(Qt::AlignCenter);
    image->setPixmap(FindPicture("pngDialogQuestion").pixmap(pictureSize, devicePixelRatioF()));
    // The buttons decide on the size, so that they stay where they are from one match to the next.
    FConfirmationLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    FConfirmationLabel->setWordWrap(true);
    auto* top = new QHBoxLayout;
    Content().addLayout(top);
    top->addWidget(image);
    top->addWidget(FConfirmationLabel, 1);

    FReplaceButton = AddButton(Localize("&Yes"), mrYes);
    FReplaceButton->SetDefault(true);
    AddButton(Localize("&No"), mrNo);
    AddButton(Localize("&Cancel"), mrCancel)->SetCancel(true);
    AddButton(Localize("Yes to &all"), mrYesToAll);
}

void TConfirmReplaceDialog::PrepareShow(const QRect& editorRect, int x, int y1, int y2, const QString& foundText)
{
    constexpr int gap = 4;
    constexpr int longestText = 80;
    const QString shown = foundText.size() > longestText ? foundText.left(longestText) + "…" : foundText;
    FConfirmationLabel->setText(Localize("Replace this occurence of \"%s\"?", shown));
    FReplaceButton->setFocus();
    ensurePolished();
    resize(sizeHint());

    // Our own frame is only known once the dialog has been shown; until then its owner's is a good guess.
    const QWidget* framed = windowHandle() || !parentWidget() ? this : parentWidget()->window();
    QRect place({}, size() + framed->frameSize() - framed->size());
    place.moveLeft(editorRect.width() <= place.width() ? editorRect.left() - (place.width() - editorRect.width()) / 2
                                                       : std::min(x, editorRect.right() + 1 - place.width()));
    const bool inLowerThird = y2 > editorRect.top() + editorRect.height() * 2 / 3;
    place.moveTop(inLowerThird ? y1 - place.height() - gap : y2 + gap);
    move(MovedInto(place, framed->screen()->availableGeometry()).topLeft());
}
