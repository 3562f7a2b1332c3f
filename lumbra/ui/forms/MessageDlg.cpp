#include "lumbra/ui/forms/MessageDlg.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/FixedPitchFont.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "platform/parsing/ErrorListing.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"

#include <QApplication>
#include <QBoxLayout>
#include <QClipboard>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTextLayout>

namespace {

constexpr int PictureSide = 32;

struct TTypeLook {
    const char* Caption;
    const char* Picture;
};

/// By TMsgDlgType; mtCustom has neither.
constexpr TTypeLook TypeLooks[] = {{"Warning", "pngDialogWarning"},
                                   {"Error", "pngDialogError"},
                                   {"Information", "pngDialogInformation"},
                                   {"Confirm", "pngDialogQuestion"}};

struct TButtonKind {
    TMsgDlgBtn Button;
    const char* Name;
    const char* Caption;
    TModalResult Result;
};

constexpr TButtonKind ButtonKinds[] = {{mbYes, "Yes", "&Yes", mrYes},
                                       {mbNo, "No", "&No", mrNo},
                                       {mbOK, "OK", "OK", mrOk},
                                       {mbCancel, "Cancel", "Cancel", mrCancel},
                                       {mbAbort, "Abort", "&Abort", mrAbort},
                                       {mbRetry, "Retry", "&Retry", mrRetry},
                                       {mbIgnore, "Ignore", "&Ignore", mrIgnore},
                                       {mbAll, "All", "&All", mrAll},
                                       {mbNoToAll, "NoToAll", "N&o to All", mrNoToAll},
                                       {mbYesToAll, "YesToAll", "Yes to &All", mrYesToAll},
                                       {mbHelp, "Help", "&Help", mrNone},
                                       {mbClose, "Close", "&Close", mrClose}};

TMsgDlgBtn FirstOf(TMsgDlgButtons buttons, TMsgDlgBtn first, TMsgDlgBtn second, TMsgDlgBtn otherwise)
{
    if (buttons.testFlag(first))
        return first;
    return buttons.testFlag(second) ? second : otherwise;
}

/// An error may quote a statement of megabytes, which a label takes seconds to lay out. The cause is as likely
/// to stand at its end as at its start.
QString Abridged(const QString& message)
{
    constexpr int KeptAtEachEnd = 10'000;
    if (message.size() <= 2 * KeptAtEachEnd)
        return message;
    return message.first(KeptAtEachEnd) + "\n[…]\n" + message.last(KeptAtEachEnd);
}

/// A label breaks lines only between words, and a path is one word.
QString WithLongWordsBroken(QString text, const QFont& font, int width)
{
    QTextOption wrapping;
    wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    QTextLayout layout(text.replace(u'\n', QChar::LineSeparator), font);
    layout.setTextOption(wrapping);
    QString broken;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        if (!broken.isEmpty() && !broken.back().isSpace())
            broken += u'\n';
        broken += QStringView(text).sliced(line.textStart(), line.textLength());
    }
    layout.endLayout();
    return broken.replace(QChar::LineSeparator, u'\n');
}

QRect ActiveMonitor()
{
    const QWidget* active = TForm::ActiveWindow();
    return (active ? active->screen() : QGuiApplication::primaryScreen())->availableGeometry();
}

} // namespace

TMessageForm::TMessageForm(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons, TMsgDlgBtn defaultButton)
    : TMessageWindow(type == mtCustom ? QGuiApplication::applicationDisplayName() : Localize(TypeLooks[type].Caption)),
      FMessage(message)
{
    SetPosition(TFormPosition::ScreenCenter);
    auto* row = new QHBoxLayout;
    row->setSpacing(MulDiv(10, GetAveCharSize(font()).width(), 4));
    Content().addLayout(row);
    if (type != mtCustom) {
        auto* image = new QLabel(this);
        image->setObjectName("Image");
        image->setPixmap(FindPicture(TypeLooks[type].Picture).pixmap({PictureSide, PictureSide}, devicePixelRatioF()));
        row->addWidget(image, 0, Qt::AlignTop);
    }
    row->addWidget(CreateMessageArea(Abridged(message)), 1);
    AddButtons(buttons, defaultButton);

    const QSize needed = sizeHint();
    resize(std::max(needed.width(), std::min(2 * needed.height(), ActiveMonitor().width() / 2)), needed.height());
    AddShortcut(Qt::CTRL | Qt::Key_C, [this] {
        QApplication::beep();
        QGuiApplication::clipboard()->setText(GetFormText());
    });
}

QWidget* TMessageForm::CreateMessageArea(const QString& message)
{
    auto* area = new QScrollArea(this);
    const std::optional<QString> listing = AlignErrorListing(message);
    auto* label = new TZentLabel(listing.value_or(message), area);
    label->SetName("Message");
    label->setWordWrap(!listing);
    if (listing)
        label->setFont(FixedPitchFont(font()));
    area->setWidget(label);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);

    const QSize monitor = ActiveMonitor().size();
    const QSize largest(monitor.width() / 2, monitor.height() * 2 / 3);
    const QFontMetrics metrics(label->font());
    const auto measure = [&] {
        const int flags = Qt::TextExpandTabs | (listing ? 0 : Qt::TextWordWrap);
        // One pixel more: the label measures in fractions, and would break the longest line once more.
        return metrics.boundingRect({QPoint(), largest}, flags, label->text()).size() + QSize(1, 0);
    };
    QSize size = measure();
    if (size.width() > largest.width() + 1 && !listing) {
        // Letters may lean beyond their line.
        label->setText(WithLongWordsBroken(message, font(), largest.width() - metrics.maxWidth()));
        size = measure();
    }
    const bool scrolls = size.height() > largest.height() || size.width() > largest.width() + 1;
    if (scrolls) {
        const int bar = area->verticalScrollBar()->sizeHint().width();
        size = size.boundedTo(largest) + QSize(bar, bar);
    } else {
        // Scroll bars that cannot appear would still claim their minimum length.
        area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        area->setFocusPolicy(Qt::NoFocus);
    }
    area->setMinimumSize(size);
    area->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    return area;
}

void TMessageForm::AddButtons(TMsgDlgButtons buttons, TMsgDlgBtn defaultButton)
{
    const TMsgDlgBtn cancelButton = FirstOf(buttons, mbCancel, mbNo, mbOK);
    int width = 0;
    for (const TButtonKind& kind : ButtonKinds) {
        if (!buttons.testFlag(kind.Button))
            continue;
        TZentButton* button = AddButton(Localize(kind.Caption), kind.Result);
        button->SetName(kind.Name);
        button->SetCancel(kind.Button == cancelButton);
        button->SetDefault(kind.Button == defaultButton);
        if (kind.Button == defaultButton)
            button->setFocus();
        if (kind.Button == mbHelp)
            button->OnClick = [this](QObject*) { OnHelp(HelpFile, HelpContext); };
        width = std::max(width, button->sizeHint().width());
    }
    for (TZentButton* button : findChildren<TZentButton*>())
        button->setMinimumWidth(width);
    ButtonRow().addStretch();
}

QString TMessageForm::GetFormText() const
{
    QString captions;
    for (const TZentButton* button : findChildren<TZentButton*>())
        captions += button->GetCaption().remove(u'&') + "   ";
    const QString dashes(27, u'-');
    return QStringList{dashes, GetCaption(), dashes, GetMessage(), dashes, captions, dashes}.join(u'\n') + u'\n';
}

QSize GetAveCharSize(const QFont& font)
{
    constexpr int Letters = 52;
    const QSize alphabet = AlphabetExtent(font);
    return {alphabet.width() / Letters, alphabet.height()};
}

std::unique_ptr<TMessageForm> CreateMessageDialog(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons,
                                                  std::optional<TMsgDlgBtn> defaultButton)
{
    return std::make_unique<TMessageForm>(message, type, buttons,
                                          defaultButton.value_or(FirstOf(buttons, mbOK, mbYes, mbRetry)));
}

TModalResult MessageDlgPosHelp(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons, int helpContext, int x,
                               int y, const QString& helpFileName)
{
    const auto form = CreateMessageDialog(message, type, buttons);
    form->HelpContext = helpContext;
    form->HelpFile = helpFileName;
    if (x >= 0 || y >= 0) {
        const QPoint middle = ActiveMonitor().center() - form->rect().center();
        form->SetPosition(TFormPosition::Designed);
        form->move(x >= 0 ? x : middle.x(), y >= 0 ? y : middle.y());
    }
    return form->ShowModal();
}

TModalResult ShowMessageDlg(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons, int helpContext)
{
    return MessageDlgPosHelp(message, type, buttons, helpContext, -1, -1, {});
}

bool ConfirmLoss(const QString& question, TMsgDlgType type)
{
    return CreateMessageDialog(question, type, mbYes | mbNo, mbNo)->ShowModal() == mrYes;
}
