#pragma once

#include "platform/rtl/Text.h"

#include <QStringList>

/// The names of a connection's open savepoints, oldest first, kept in step with what SQLite does.
/// A name may be there twice; the newer one counts. An unknown name changes nothing.
class TSavepointList {
public:
    const QStringList& Names() const { return FNames; }
    void Clear() { FNames.clear(); }

    void Savepoint(const QString& name) { FNames.append(name); }

    void Release(const QString& name)
    {
        if (const qsizetype index = IndexOfSavepoint(name); index >= 0)
            FNames.resize(index);
    }

    /// The named savepoint stays open; without a name the whole transaction is rolled back.
    void Rollback(const QString& name)
    {
        if (name.isEmpty())
            Clear();
        else if (const qsizetype index = IndexOfSavepoint(name); index >= 0)
            FNames.resize(index + 1);
    }

    qsizetype IndexOfSavepoint(const QString& name) const
    {
        qsizetype index = FNames.size() - 1;
        while (index >= 0 && !SameText(FNames[index], name))
            --index;
        return index;
    }

private:
    QStringList FNames;
};
