#pragma once

// Long work on a dataset's rows, during which the windows paint and Esc stops it. Main thread only.

#include <QDeadlineTimer>
#include <QPointer>

#include <functional>

class TDataSet;
class TDLSQLiteDatabase;

/// Whether the user is waiting for the work, or may be typing somewhere else.
enum class TWorkOrigin { User, Program };

/// Runs work that only reads: Esc interrupts the statement that is running. Never for writes, whose interruption would
/// end the user's transaction.
void RunStoppable(TDataSet* dataSet, const std::function<void()>& work, TWorkOrigin origin = TWorkOrigin::User);

/// Runs a move of the cursor inside stoppable work. When that is stopped, the cursor stays and EAbort is raised; left
/// to itself the dataset would take the rows for ended, and go looking for the last one.
void MoveOrStay(TDataSet& dataSet, const std::function<void()>& move);

/// Lets the windows breathe while the statements of a dataset's connection run, once that has lasted a moment.
/// It does nothing for other datasets, or inside other work that listens to the connection. Lives on the stack.
class TEscapeWatch {
public:
    /// Called after each breath, with whether Esc was pressed; false interrupts the statement.
    using TGoesOn = std::function<bool(bool escaped)>;

    TEscapeWatch(TDataSet* dataSet, TWorkOrigin origin, TGoesOn goesOn);
    ~TEscapeWatch();
    Q_DISABLE_COPY_MOVE(TEscapeWatch)

private:
    bool Breathe();

    QPointer<TDLSQLiteDatabase> FDatabase;
    TGoesOn FGoesOn;
    QDeadlineTimer FNextBreath;
    QDeadlineTimer FInputKept;
};

/// Shows how far the writing of many rows is, and lets Esc stop it between two of them. Lives on the stack.
class TWriteProgress {
public:
    TWriteProgress(TDataSet& dataSet, QString message, qint64 rowCount);

    /// Before each row. Raises EAbort once the user has pressed Esc.
    void NextRow();
    /// The same while nothing is written yet.
    void CheckStopped() const;

private:
    QString FMessage;
    qint64 FRowCount;
    qint64 FRow = 0;
    bool FStopped = false;
    TEscapeWatch FWatch;
};
