#include "erp/desktop/DesktopMode.h"

#include "erp/desktop/StartUp.h"
#include "erp/foundation/Paths.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Modal.h"

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QScopeGuard>

#include <future>
#include <iostream>

namespace {

QLabel* SelectableLabel(const QString& text)
{
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    return label;
}

bool RunWithWindow(const TServiceProgram& program, TServiceFrame& frame, const std::vector<TThreadSetup>& threads,
                   const TDesktopMode& desktop)
{
    if (desktop.HoldTimers)
        frame.HoldTimers();
    TServiceWindow window(program, frame, desktop.Buttons);
    const TExceptionHandler former =
        SetExceptionHandler([&](const Exception& failure) { window.ShowMessage(failure.Message()); });
    const auto restoreHandler = qScopeGuard([&] { SetExceptionHandler(former); });
    window.show();

    std::future<bool> service = std::async(std::launch::async, [&] {
        const auto closeWindow = qScopeGuard([] {
            QMetaObject::invokeMethod(
                qApp, [] { QCoreApplication::exit(); }, Qt::QueuedConnection);
        });
        return frame.Run(threads);
    });
    QApplication::exec();
    frame.GetStop().Set();
    return service.get();
}

} // namespace

TServiceWindow::TServiceWindow(const TServiceProgram& program, TServiceFrame& frame,
                               const std::vector<TDesktopButton>& buttons)
    : FFrame(frame)
{
    setWindowTitle(NomeServico(program.Sistema));
    auto* row = new QHBoxLayout;
    for (const TDesktopButton& described : buttons) {
        auto* button = new QPushButton(described.Caption);
        ConnectGuarded(button, &QPushButton::clicked, this, [this, onClick = described.OnClick] { onClick(*this); });
        row->addWidget(button);
    }
    row->addStretch();

    auto* column = new QVBoxLayout(this);
    column->addWidget(SelectableLabel(program.Descricao));
    column->addWidget(
        SelectableLabel("Log: " + JoinPath(frame.GetSettings().GetHome(), EnumSistemaToLog(program.Sistema))));
    column->addLayout(row);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

void TServiceWindow::ShowMessage(const QString& text)
{
    QMessageBox box(QMessageBox::Information, windowTitle(), text, QMessageBox::Ok, this);
    box.setTextFormat(Qt::PlainText);
    RunModal(box);
}

int RunServiceOrDesktop(int argc, char** argv, const TServiceProgram& program, const std::vector<TThreadSetup>& threads,
                        const TDesktopMode& desktop)
{
    if (argc < 2 || std::string_view(argv[1]) != "-D")
        return RunService(argc, argv, program, threads);
    const std::unique_ptr<QApplication> application = CreateApplication(argc, argv);
    if (!application)
        return EXIT_FAILURE;
    try {
        OpenHomeFolder();
    } catch (const Exception& failure) {
        std::cerr << failure.Message().toStdString() << std::endl;
        return EXIT_FAILURE;
    }
    return RunInFrame(program, [&](TServiceFrame& frame) { return RunWithWindow(program, frame, threads, desktop); });
}
