#pragma once

#include "lumbra/schema/items/SQLGen.h"

#include <QHash>

/// A design that is not applied, because something would be lost by it. Nothing has been changed.
class EDesignRefused : public Exception {
public:
    using Exception::Exception;
};

/// The object is no longer what the design was begun on.
class EDesignOutdated : public EDesignRefused {
public:
    explicit EDesignOutdated(const TQualifiedName& name);
};

/// The rows of a virtual table on their way into its successor, whose columns are known only once it exists.
struct TPendingCopy {
    TQualifiedName Source;
    TQualifiedName Dest;
};

/// The default value of a column, as it was typed.
struct TTypedDefault {
    QString Column;
    QString Text;
};

/// The bare names of the triggers that a design leaves doing what they did, in pairs.
struct TKeptTriggers {
    QStringList Former;
    QStringList Designed;
};

/// The statements that turn a stored object into its design, and what ApplyDesignChange must know about them.
/// A plain value that refers to no item, so it outlives any refresh of the model.
struct TDesignChange {
    bool IsEmpty() const { return Statements.isEmpty(); }

    /// None for a new object.
    std::optional<TStoredObject> Former;
    /// Afterwards.
    TQualifiedName Name;
    /// A table is created that takes the place of the former one, if there is one. Foreign keys must be off for that.
    bool BuildsTable = false;
    /// Of the built table.
    QList<TTypedDefault> Defaults = {};
    /// The designed names by the stored ones.
    QHash<QString, QString> RenamedColumns = {};
    TKeptTriggers KeptTriggers = {};
    /// Triggers fire by the order of their creation. These are created once more at the end, as the renames have
    /// left them, so that they stay behind an edited one, which can only be created after the renames.
    QStringList TriggersToRepeat = {};

    /// They run in this order, and have no terminators.
    QStringList Statements = {};
    std::optional<TPendingCopy> Copy = {};
    QStringList StatementsAfterCopy = {};
};

// Each compares a design with the object that it is a clone of, or with null for a new one, and changes neither.
// They ask the source's connection for a free name, and raise EDesignRefused for what cannot be done safely.

/// Renames are left to ALTER TABLE, which alone reaches the views, triggers and foreign keys that use the old names.
/// Any other change builds the table anew under the old names first.
TDesignChange PlanTableChange(const TSQLiteTableInfo* source, const TSQLiteTableInfo& design);
TDesignChange PlanViewChange(const TSQLiteViewInfo* source, const TSQLiteViewInfo& design);
TDesignChange PlanVirtualTableChange(const TSQLiteVirtualTableInfo* source, const TSQLiteVirtualTableInfo& design);
