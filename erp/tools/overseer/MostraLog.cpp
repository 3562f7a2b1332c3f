#include "erp/tools/overseer/MostraLog.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Streams.h"

#include <QBoxLayout>
#include <QFile>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTimer>

namespace {

constexpr std::chrono::seconds ReloadInterval(10);

/// A message box for an unreadable file would come back at every reload.
QString TextOfLog(const QString& fileName)
{
    const QString unavailable = "Log não disponível.";
    try {
        return QFile::exists(fileName) ? QString::fromUtf8(ReadFileBytes(fileName)) : unavailable;
    } catch (const EStreamError& failure) {
        return unavailable + '\n' + failure.Message();
    }
}

} // namespace

TFrmMostraLog::TFrmMostraLog(const QString& program, QString logFile, QWidget* owner)
    : TForm(owner), FLogFile(std::move(logFile))
{
    SetCaption("Log " + program);
    setLayout(Column({FText}));
    resize(900, 560);
    AddShortcut(Qt::Key_F5, [this] { CarregarLog(); });
    AddShortcut(Qt::Key_Escape, [this] { Close(); });
    auto* timer = new QTimer(this);
    ConnectGuarded(timer, &QTimer::timeout, this, [this] { AcompanharLog(); });
    timer->start(ReloadInterval);
    // A window that gets smaller must not look like one whose user has scrolled up.
    QScrollBar* bar = FText->verticalScrollBar();
    ConnectGuarded(bar, &QScrollBar::rangeChanged, this, [this, bar](int, int maximum) {
        if (bar->value() >= std::exchange(FLastLine, maximum))
            bar->setValue(maximum);
    });
    CarregarLog();
}

void TFrmMostraLog::CarregarLog()
{
    FShown = TextOfLog(FLogFile);
    FText->setPlainText(FShown);
    FText->moveCursor(QTextCursor::End);
    FText->verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
}

void TFrmMostraLog::AcompanharLog()
{
    const QScrollBar& bar = *FText->verticalScrollBar();
    if (bar.value() == bar.maximum() && !FText->textCursor().hasSelection() && TextOfLog(FLogFile) != FShown)
        CarregarLog();
}
