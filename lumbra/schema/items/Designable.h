#pragma once

#include "lumbra/schema/items/Items.h"

#include <optional>

/// What the database held of an object when it was read.
struct TStoredObject {
    bool operator==(const TStoredObject&) const = default;

    TQualifiedName Name;
    /// Its own CREATE text, then those of its indexes and triggers.
    QStringList Texts;
};

/// What tables, views and virtual tables have in common because a designer edits clones of them:
/// the SQL that their present properties stand for, and the memory of what they were read from.
/// It is a second base class, beside the item that it is told of.
class TDesignable {
public:
    Q_DISABLE_COPY_MOVE(TDesignable)

    /// Made when it is first asked for and kept current from then on: most objects of a model are never asked.
    const QString& GetGeneratedSQL() const;
    const QString& GetChangeScript() const { return FChangeScript; }
    void SetChangeScript(const QString& value);

    /// Calls nest. The changes between them generate the SQL once, at the end.
    void BeginUpdate() { ++FLockCount; }
    void EndUpdate();

    /// Where the object will be once its design is applied. A name without a schema leaves it in its own.
    TQualifiedName GetDesignedName() const;

    /// None for a new object. A clone keeps it, so that a design can tell whether it is out of date.
    std::optional<TStoredObject> Stored;
    /// One of its texts did not parse or is no valid UTF-8, so its properties tell only a part of it.
    bool IsIncomplete = false;

protected:
    explicit TDesignable(TMetadataBaseItem& item) : FItem(item) {}
    virtual ~TDesignable() = default;

    virtual QString GenerateSQL() const = 0;
    /// None for a kind of object that has no such switch.
    virtual std::optional<bool> WantsTemporary() const = 0;

    void PropertyChanged(const QString& propertyName);
    void CopyDesignState(const QObject* source);

private:
    void Regenerate();

    TMetadataBaseItem& FItem;
    mutable std::optional<QString> FGeneratedSQL;
    QString FChangeScript;
    int FLockCount = 0;
    bool FChangedWhileLocked = false;
};
