#pragma once

#include <QElapsedTimer>
#include <QWidget>

class TDataMigrationService;
class TZentLabel;
class TZentMemo;
class TZentProgressBar;

/// The wizard's log and progress bar. While a service that it observes is running, it lets its window breathe,
/// which is how a click on Cancel gets through.
class TProgressPage : public QWidget {
    Q_OBJECT
public:
    explicit TProgressPage(QWidget* parent = nullptr);

    /// Clears the page and starts the clock.
    void Start();
    /// Binds the service's six events.
    void Observe(TDataMigrationService& service);
    /// The service stops at its next check.
    void Abort() { FAborted = true; }
    void TransferError(QObject* sender, const QString& error);
    /// Lets the window breathe.
    void CheckAbort(QObject* sender, bool& aborted);

private:
    void LogMessage(QObject* sender, const QString& message);
    void ShowProgress(QObject* sender, int position, int max);
    void ShowTableProgress(QObject* sender, const QString& tableName, qint64 records, qint64 total);
    void TransferComplete(QObject* sender);
    void UpdateControls();

    /// Kept as plain values, and shown only when the window breathes.
    struct TProgress {
        qint64 Position = 0;
        qint64 Max = 0;
        int Thousandths = 0;
        QString TableName;
        qint64 Records = 0;
        QStringList NewLines;
    };

    TZentMemo* FLog;
    TZentLabel* FStatusLabel;
    TZentProgressBar* FProgressBar;
    TProgress FProgress;
    QElapsedTimer FSinceStart;
    QElapsedTimer FSinceBreath;
    bool FAborted = false;
};
