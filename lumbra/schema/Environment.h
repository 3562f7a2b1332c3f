#pragma once

#include <QStringList>

// What this room needs of the settings and the windows, which stand after it. Main thread only.

/// The user's choices about opening and showing databases.
class IDatabaseSettings {
public:
    virtual ~IDatabaseSettings() = default;

    virtual bool GetAutoInstallGenericCollations() const = 0;
    /// False when only the refresh button loads a table's rows.
    virtual bool GetAutoRefreshData() const = 0;
};

/// The columns that the user chose to see of each table, in their order.
class IColumnsCache {
public:
    virtual ~IColumnsCache() = default;

    /// None when nothing is remembered.
    virtual QStringList GetColumns(const QString& aliasName, const QString& tableName) const = 0;
    /// No columns forget the table.
    virtual void SetColumns(const QString& aliasName, const QString& tableName, const QStringList& columns) = 0;
};

/// What the user is doing, as far as it decides whether rows may be loaded anew.
class IMainWindow {
public:
    virtual ~IMainWindow() = default;

    /// False while a dialog or another program has the focus.
    virtual bool IsActive() const = 0;
    /// The focus is in the editor of a grid's cell, or a mouse button is down.
    virtual bool IsEditingInGrid() const = 0;
    /// A key, a click or a move of the mouse came in the last seconds, and the next one goes by the same rows.
    virtual bool HasRecentInput() const = 0;
};
