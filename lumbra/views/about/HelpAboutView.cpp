#include "lumbra/views/about/HelpAboutView.h"

#include "lumbra/binding/Version.h"
#include "lumbra/core/AppFolders.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/dialogs/HelpAboutViewModel.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/forms/ViewForm.h"
#include "lumbra/views/common/Bindings.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QPainter>

namespace {

constexpr QSize CardSize(422, 342);
constexpr QRect HeaderArea(1, 1, 420, 100);
constexpr QRect LogoArea(21, 157, 128, 128);
constexpr int Margin = 20;

/// The program's name before the cells of a table that fade in from the left. Drawn, so it is sharp at any scale.
void PaintHeader(QPainter& painter)
{
    constexpr QSize Cell(42, 20);
    constexpr int NamePixels = 40;
    QLinearGradient blue(HeaderArea.topLeft(), HeaderArea.bottomRight());
    blue.setStops({{0, QColor(0x10, 0x2A, 0x4C)}, {1, QColor(0x1D, 0x7F, 0xC4)}});
    painter.fillRect(HeaderArea, blue);
    for (int x = HeaderArea.width() / 2; x < HeaderArea.width(); x += Cell.width()) {
        const int alpha = (x - HeaderArea.width() / 2) / 5 + 8;
        for (int y = 0; y < HeaderArea.height(); y += Cell.height()) {
            const QRect cell(HeaderArea.topLeft() + QPoint(x, y), Cell);
            painter.fillRect(cell.adjusted(1, 1, -1, -1), QColor(255, 255, 255, y == 0 ? 2 * alpha : alpha));
        }
    }
    QFont font = painter.font();
    font.setPixelSize(NamePixels);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(HeaderArea.adjusted(Margin, 0, 0, 0), Qt::AlignVCenter, "Lumbra");
}

} // namespace

TLumbraHelpAboutView::TLumbraHelpAboutView(TViewForm& form) : TViewPanel(&form)
{
    form.SetPersistPlacement(false);
    form.SetHideBorder(true);
    form.SetPosition(TFormPosition::MainFormCenter);
    form.setFixedSize(CardSize);
    FillParent(*this);
    setFocus();

    QPalette colors = palette();
    colors.setColor(QPalette::Window, Qt::white);
    colors.setColor(QPalette::WindowText, Qt::black);
    setPalette(colors);

    auto* texts = new QVBoxLayout(this);
    texts->setContentsMargins(LogoArea.right() + Margin, HeaderArea.bottom(), Margin / 2, 0);
    texts->addStretch();
    FTitle = AddLabel({}, 15, QFont::Bold);
    FVersion = AddLabel({}, 13, QFont::Bold);
    AddLabel(Localize("Norrow Software"), 10, QFont::Normal);
    AddLabel(Localize(GetFileVersionInfo(GetExecutablePath()).FileDescription), 10, QFont::Normal);
    texts->addStretch();
}

TZentLabel* TLumbraHelpAboutView::AddLabel(const QString& text, int pointSize, QFont::Weight weight)
{
    auto* label = new TZentLabel(text, this);
    label->setFont(QFont(font().family(), pointSize, weight));
    label->setWordWrap(true);
    layout()->addWidget(label);
    return label;
}

void TLumbraHelpAboutView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(Qt::black);
    painter.drawRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));
    FindPicture("pngLogo").paint(&painter, LogoArea);
    PaintHeader(painter);
}

void TLumbraHelpAboutView::mousePressEvent(QMouseEvent*)
{
    window()->close();
}

void TLumbraHelpAboutView::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape)
        window()->close();
}

TClass TLumbraHelpAboutViewFactory::ViewModelClass() const
{
    return TClass::Of<TLumbraHelpAboutViewModel>();
}

void TLumbraHelpAboutViewFactory::BindViewModelToView(TViewModel& viewModel, TViewModel*, QObject& view) const
{
    const auto trace = TLogging::BeginProc("TLumbraHelpAboutViewFactory.BindViewModelToView");
    auto* card = new TLumbraHelpAboutView(*CheckedCast<TViewForm>(&view));
    BindProperties(card, &viewModel, {"Selected"}, "OnSelectedChange");
    BindProperties(&viewModel, card, {"Selected", "Title", "Version"});
    BindEvents(&viewModel, &view, {{"OnExecute", "Execute"}});
}
