#pragma once

// Programs are named as the texts of the system name them, "vaultkeep.exe"; here that is the file `vaultkeep`.

#include <QProcessEnvironment>
#include <QStringList>

#include <chrono>
#include <optional>

/// The program's file on this platform: without ".exe". A folder before the name stays.
QString ProgramFileName(const QString& program);

/// The file that a process runs, also after an update has replaced it. Empty for kernel threads and zombies.
QString ProgramOfProcess(qint64 id);

/// Whether a process runs a program file that has since been replaced or deleted. Other accounts' processes are closed
/// to all but root.
bool RunsReplacedProgram(qint64 id);

/// The ids of the living processes of a program. A name with a folder means exactly that file, a bare name
/// matches in any folder and case.
QList<qint64> FindProcesses(const QString& program);

enum class TEndProcess {
    Ask,  ///< SIGTERM
    Force ///< SIGKILL
};

/// Does not wait. A process that is gone already is no failure; one of another account raises ESystemError.
void EndProcess(qint64 id, TEndProcess how);

/// Starts a program that outlives this one, without input or output. Raises ESystemError.
void StartDetached(const QString& program, const QStringList& arguments = {},
                   const QProcessEnvironment& environment = QProcessEnvironment::systemEnvironment());

struct TCommandResult {
    int ExitCode;
    QString Output;
    QString Errors;
};

/// A command and its arguments; no shell ever sees them. It runs without input and with English messages.
struct TCommand {
    QString Program;
    QStringList Arguments = {};
    QList<std::pair<QString, QString>> Environment = {}; ///< added to ours
    /// Empty for a command that must not be cut off.
    std::optional<std::chrono::seconds> Limit = std::chrono::seconds(60);

    /// Raises ESystemError when the command cannot start, crashes or takes too long.
    TCommandResult Run() const;
    /// The output; any exit code but 0 raises too, with what the command complained about.
    QString RunChecked() const;
};
