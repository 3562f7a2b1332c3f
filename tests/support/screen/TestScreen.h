#pragma once

#include "tests/support/Testing.h"

#include <QPoint>
#include <QProcess>
#include <QSize>

/// A real X server with a window manager, and a user at it with real keys and clicks.
/// What cannot be done raises; a window that does not come in time fails the test with the titles that are there.
class TTestScreen {
public:
    TTestScreen();
    ~TTestScreen();

    /// Of this process, with the display and the tests' fonts.
    QProcessEnvironment Environment() const;

    /// Waits until the active window's title contains the text.
    [[nodiscard]] testing::AssertionResult AwaitWindow(const QString& title) const;
    int CountWindows() const;
    /// In xdotool's names, separated by blanks: "ctrl+a Delete".
    void Press(const QString& keys) const;
    void Type(const QString& text) const;
    /// At a place in the active window.
    void Click(QPoint place, int times = 1) const;
    void Resize(QSize size) const;
    /// As the button in its title bar does.
    void CloseWindow() const;
    /// Neither the server nor the window manager has anything to do just now.
    bool Sleeps() const;

private:
    QString Run(const QString& program, const QStringList& arguments) const;

    QProcess FServer;
    QProcess FWindowManager;
    QString FDisplay;
};

/// A real program on that screen; killed at the end if it still runs.
class TProgramOnScreen {
public:
    TProgramOnScreen(const TTestScreen& screen, const QString& program, const QStringList& arguments = {});
    ~TProgramOnScreen();

    /// Waits until it has done all that the last key or click set off, and is waiting for the next.
    void AwaitRest() const;
    /// As a logout or a shutdown does.
    void AskToEnd() { FProcess.terminate(); }
    /// Waits for its end: status 0, which under the sanitizers also means that they have found nothing.
    [[nodiscard]] testing::AssertionResult EndsWell();

private:
    const TTestScreen& FScreen;
    QProcess FProcess;
};
