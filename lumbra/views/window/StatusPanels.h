#pragma once

#include "lumbra/binding/Progress.h"
#include "lumbra/ui/controls/Labels.h"

#include <QDeadlineTimer>
#include <QTimer>

/// The main window's status bar: three bound texts, and a fourth panel for progress.
/// While it lives it is the program's receiver of progress. Its parent owns it.
class TStatusPanels : public TZentStatusBar, public IProgress {
    Q_OBJECT
    Q_INTERFACES(IProgress)
    Q_PROPERTY(QString QueryStatus READ GetQueryStatus WRITE SetQueryStatus)
    Q_PROPERTY(QString RecordNumberStatus READ GetRecordNumberStatus WRITE SetRecordNumberStatus)
    Q_PROPERTY(QString RowsAffectedStatus READ GetRowsAffectedStatus WRITE SetRowsAffectedStatus)
public:
    explicit TStatusPanels(QWidget* parent);
    ~TStatusPanels() override;

    QString GetQueryStatus() const { return FQuery->text(); }
    void SetQueryStatus(const QString& value);
    QString GetRecordNumberStatus() const { return FRecordNumber->text(); }
    void SetRecordNumberStatus(const QString& value) { FRecordNumber->setText(value); }
    QString GetRowsAffectedStatus() const { return FRowsAffected->text(); }
    void SetRowsAffectedStatus(const QString& value) { FRowsAffected->setText(value); }
    QString GetProgressText() const { return FProgress->text(); }

    void DoProgress(const QString& message, qint64 value, qint64 total) override;

private:
    /// For what announces work: the event loop will not run again before that is over.
    static void ShowAtOnce(TZentLabel& panel, const QString& text);
    void ShowIdle();

    TZentLabel* FQuery = AddPanel();
    TZentLabel* FRecordNumber = AddPanel();
    TZentLabel* FRowsAffected = AddPanel();
    TZentLabel* FProgress = AddPanel();
    QDeadlineTimer FNextReport;
    QTimer FStatusTimer;
};
