#include "lumbra/ui/editor/input/AutoScroller.h"

#include "lumbra/ui/editor/SynEdit.h"
#include "platform/rtl/Guard.h"

#include <QGuiApplication>

namespace {

int StepFor(int position, int low, int high, int cellSize)
{
    if (position < low)
        return (position - low) / cellSize - 1;
    return position > high ? (position - high) / cellSize + 1 : 0;
}

} // namespace

TAutoScroller::TAutoScroller(TCustomSynEdit& editor, std::function<void(QPoint)> onScrolled)
    : FEditor(editor), FOnScrolled(std::move(onScrolled))
{
    FTimer.setInterval(std::chrono::milliseconds(100));
    FTimer.callOnTimeout([this] { Guard([this] { Scroll(); }); });
}

QPoint TAutoScroller::Follow(QPoint mouse, int inset)
{
    const int left = FEditor.GetView().TextLeft();
    const int right = left + FEditor.GetCharsInWindow() * FEditor.GetCharWidth();
    const int bottom = FEditor.GetLinesInWindow() * FEditor.GetLineHeight();
    FNearest = {std::clamp(mouse.x(), left, right), std::clamp(mouse.y(), 0, bottom)};
    FStep = {StepFor(mouse.x(), FEditor.GetView().GutterWidth() + inset, right - inset, FEditor.GetCharWidth()),
             StepFor(mouse.y(), inset, bottom - inset, FEditor.GetLineHeight())};
    if (FStep.isNull())
        FTimer.stop();
    else if (!FTimer.isActive())
        FTimer.start();
    return FNearest;
}

void TAutoScroller::Scroll()
{
    // The release never arrives when another window has taken the mouse.
    if (!QGuiApplication::mouseButtons().testFlag(Qt::LeftButton))
        return Stop();
    const bool byPages = QGuiApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
    FEditor.Update([&] {
        FEditor.SetLeftChar(FEditor.GetLeftChar() + FStep.x());
        FEditor.SetTopLine(FEditor.GetTopLine() + FStep.y() * (byPages ? FEditor.GetLinesInWindow() : 1));
        FOnScrolled(FNearest);
    });
}
