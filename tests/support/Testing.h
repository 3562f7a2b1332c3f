#pragma once

// What nearly every test needs: GoogleTest with readable Qt values, temporary folders, waiting, failures.

#include "platform/rtl/Guard.h"

#include <QStringList>
#include <QTemporaryDir>
#include <QVariant>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>

void PrintTo(const QString& value, std::ostream* out);
void PrintTo(QStringView value, std::ostream* out);
void PrintTo(const QByteArray& value, std::ostream* out);
void PrintTo(const QVariant& value, std::ostream* out);
std::ostream& operator<<(std::ostream& out, const QString& value);

/// A fresh folder that goes away with everything in it.
class TTempFolder {
public:
    TTempFolder();

    QString Path() const { return FFolder.path(); }
    QString Path(const QString& name) const { return FFolder.filePath(name); }
    /// Creates the folders on the way and answers the file's path.
    QString Write(const QString& name, const QByteArray& content) const;
    QByteArray Read(const QString& name) const;

private:
    QTemporaryDir FFolder;
};

/// Runs the event loop until the condition holds; false when the time ran out first.
[[nodiscard]] bool WaitUntil(const std::function<bool()>& condition,
                             std::chrono::milliseconds limit = std::chrono::seconds(30));
/// Handles what is waiting now: events, posted calls, deferred deletions.
void ProcessEvents();

/// Collects what reaches the program's exception handler. Without one of these, that fails the test.
class THandledFailures {
public:
    THandledFailures();
    ~THandledFailures();

    /// Delivers the failures that are still queued first.
    QStringList Messages() const;

private:
    QStringList FMessages;
    TExceptionHandler FFormerHandler;
};

/// The message of the failure that the body raises, or "(no failure)".
template <class Failure = Exception, class Body>
QString RaisedMessage(Body&& body)
{
    try {
        body();
    } catch (const Failure& failure) {
        return failure.Message();
    }
    return "(no failure)";
}

/// The statement raises that class of failure with exactly that message.
#define EXPECT_RAISES(statement, Failure, message)                                                                     \
    EXPECT_EQ(RaisedMessage<Failure>([&] { static_cast<void>(statement); }), QString(message))

/// The `main` of every test program. It gives the process a home and runtime folder of its own, so that no
/// test reads or changes the user's files, and only then creates the application.
int RunTests(int& argc, char** argv, const std::function<std::unique_ptr<QObject>()>& createApplication);
