#pragma once

#include "erp/foundation/Settings.h"

#include <QSqlRecord>
#include <QVariant>

#include <functional>

/// Values for the `:NAME`s of a statement, by name without the colon.
using TSqlParams = QList<std::pair<QString, QVariant>>;

/// One connection to the configuration database, for the thread that made it. Many programs have the file
/// open at once: it is in WAL mode, and a statement waits for another program's write to end.
/// Failures raise EDatabaseError, but for those inside Write.
class TConfigDatabase {
public:
    using TErrorEvent = std::function<void(const QString& message)>;
    /// True to go on waiting.
    using TLockedEvent = std::function<bool()>;

    /// Creates the file when it is missing, writable for the whole group. While another program has it locked,
    /// `onLocked` is asked again and again; without one, each statement waits for half a minute.
    TConfigDatabase(TSettings settings, TErrorEvent onError, TLockedEvent onLocked = {});
    Q_DISABLE_COPY_MOVE(TConfigDatabase)

    const TSettings& GetSettings() const { return FSettings; }
    void ReportError(const QString& message) const { FOnError(message); }

    /// Runs one statement and answers all its rows.
    QList<QSqlRecord> Run(const QString& sql, const TSqlParams& params = {}) const;
    /// The first column of the first row; invalid when there is none.
    QVariant Value(const QString& sql, const TSqlParams& params = {}) const;

    template <class Convert>
    auto List(const QString& sql, const TSqlParams& params, Convert convert) const
    {
        QList<std::invoke_result_t<Convert, const QSqlRecord&>> models;
        for (const QSqlRecord& row : Run(sql, params))
            models << convert(row);
        return models;
    }

    /// Runs `work` in one transaction that no other program can come between. A failure rolls it back, goes
    /// to the error event and gives false: no service should end because it could not take a note.
    /// Inside another Write it is part of that one: its failure is raised, and undoes both.
    [[nodiscard]] bool Write(const std::function<void()>& work) const;
    [[nodiscard]] bool Write(const QString& sql, const TSqlParams& params = {}) const;

    /// Insert and Update take the values by the names of their columns, and answer as Write does.
    [[nodiscard]] bool Insert(const QString& table, const QVariantMap& values) const;
    /// Writes only the columns that differ, so that what others stored meanwhile stays. A row that is gone is a
    /// failure.
    [[nodiscard]] bool Update(const QString& table, const TSqlParams& key, const QVariantMap& before,
                              const QVariantMap& after) const;

private:
    /// Qt keeps connections in a list of its own, by name.
    struct TRegistration {
        TRegistration();
        ~TRegistration();
        QString Name;
    };

    void SwitchToWal() const;

    TSettings FSettings;
    TErrorEvent FOnError;
    TLockedEvent FOnLocked;
    QString FFileName;
    TRegistration FConnection;
    mutable bool FWriting = false;
};
