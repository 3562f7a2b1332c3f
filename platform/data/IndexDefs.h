#pragma once

#include <QFlags>
#include <QList>
#include <QStringList>

enum TIndexOption { ixPrimary = 1, ixUnique = 2, ixDescending = 4, ixCaseInsensitive = 8 };
Q_DECLARE_FLAGS(TIndexOptions, TIndexOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TIndexOptions)

/// The description of one index of a table. The three field lists are separated by ";".
struct TIndexDef {
    QString Name{};
    QString Fields{};
    TIndexOptions Options{};
    QString DescFields{};
    QString CaseInsFields{};
};

/// The indexes of one table, in the order they were added: a plain value.
class TIndexDefs {
public:
    int GetCount() const { return int(FItems.size()); }
    auto begin() const { return FItems.begin(); }
    auto end() const { return FItems.end(); }
    QStringList GetItemNames() const;

    /// Without regard to case; null when there is none.
    const TIndexDef* Find(const QString& name) const;
    /// Raises EDatabaseError when there is none.
    const TIndexDef& IndexByName(const QString& name) const;

    void Add(TIndexDef indexDef) { FItems.append(std::move(indexDef)); }
    void Clear() { FItems.clear(); }

    /// The definitions were read from the database and nothing has changed there since.
    bool GetUpdated() const { return FUpdated; }
    void SetUpdated(bool updated) { FUpdated = updated; }

private:
    QList<TIndexDef> FItems;
    bool FUpdated = false;
};
