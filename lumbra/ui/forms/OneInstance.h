#pragma once

#include "platform/rtl/Component.h"
#include "platform/rtl/Method.h"

#include <QStringList>
#include <QTimer>

#include <chrono>
#include <memory>

class QLocalServer;
class QLocalSocket;

using TOnInstanceStarted = TMethodOf<QObject*, const QStringList&>;

/// Lets a program run once for each user: a later start hands its parameters to the first and ends.
/// Each first instance has a socket of its own, so one that was replaced removes nothing of its successor's. These
/// files lie in the user's runtime folder, under the executable's name. Where they cannot be made, the program
/// runs on without, and the log says why. A process has one of these at most. Main thread only.
class TOneInstance : public TComponent {
    Q_OBJECT
    Q_PROPERTY(bool ShowOnNewInstance MEMBER ShowOnNewInstance)
    Q_PROPERTY(bool UseHaltToExit MEMBER UseHaltToExit)
    Q_PROPERTY(TOnInstanceStarted OnInstanceStarted MEMBER OnInstanceStarted)
    Q_PROPERTY(bool IsFirstInstance READ IsFirstInstance)
public:
    explicit TOneInstance(QObject* owner = nullptr);
    ~TOneInstance() override;

    /// Brings the main form to the front when another start hands over.
    bool ShowOnNewInstance = true;
    /// After handing over, Init doesn't return: nothing is saved or cleaned up.
    bool UseHaltToExit = false;
    /// A first instance that stays silent for so long counts as hung, and this one takes its place.
    std::chrono::milliseconds AnswerTimeout = std::chrono::seconds(10);
    /// Gets the first ten parameters of a later start, file names made absolute. It waits for the end of a
    /// command that is under way: opening a file is one too.
    TOnInstanceStarted OnInstanceStarted;

    /// Becomes the first instance or hands the command line over; answers IsFirstInstance.
    bool Init();
    bool IsFirstInstance() const;

protected:
    virtual void DoInstanceStarted(const QStringList& parameters) { OnInstanceStarted(this, parameters); }

private:
    void Listen();
    void Receive(QLocalSocket& socket);
    void DeliverNextStart();
    void Exit();

    /// The link that leads later starts to the socket of the first instance.
    QString FLinkName;
    std::unique_ptr<QLocalServer> FServer;
    QList<QStringList> FWaitingStarts;
    /// Runs while starts are waiting.
    QTimer FDeliveryTimer;
};
