#pragma once

// Reading what has changed since a mark. The ERP draws a row's stamp when it writes the row, not when it commits:
// a reader who simply took what is committed would move the mark past a sale that is still open, and never see it.

#include "platform/firebird/Connection.h"

/// How long a reader waits for a transaction that is still open.
inline constexpr std::chrono::seconds UsualPatience{10};

template <class TRows>
struct TChanges {
    TRows Rows = {};
    /// The highest stamp, as it was before the rows were read.
    qint64 UpTo = 0;
    /// No change up to that stamp is missing, so the mark may move. Otherwise the rows are what was committed when
    /// the wait ran out, and the mark must stay.
    bool Complete = false;
};

/// Runs `read` in a transaction that waits for open changes. When the wait runs out, it runs `read` again on what
/// is committed, and answers false.
bool ReadWaitingForChanges(TFirebirdConnection& erp, const std::function<void()>& read, std::chrono::seconds patience);

/// Reads the highest stamp (or the generator) first, then the caller's selection up to that stamp. `select` may
/// be called twice. No transaction may be open.
template <std::invocable<qint64> TSelect>
auto ReadChanges(TFirebirdConnection& erp, const std::function<qint64()>& readHighest, TSelect select,
                 std::chrono::seconds patience = UsualPatience)
{
    TChanges<decltype(select(qint64()))> changes{.UpTo = readHighest()};
    changes.Complete = ReadWaitingForChanges(
        erp, [&] { changes.Rows = select(changes.UpTo); }, patience);
    return changes;
}

/// The same with two statements that share their parameters: the one value of `highestSql` is :UPTO in `selectSql`.
TChanges<TFirebirdRows> ReadChanges(TFirebirdConnection& erp, const QString& highestSql, const QString& selectSql,
                                    const TFirebirdParams& params, std::chrono::seconds patience = UsualPatience);
