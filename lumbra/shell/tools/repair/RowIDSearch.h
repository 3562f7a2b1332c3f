#pragma once

#include <QtGlobal>

#include <functional>
#include <optional>

/// Finds the place behind a damaged spot from which a table can be read again. Nothing tells where its pages begin
/// and end, so row ids are tried: first one by one, because doubling at once would jump over good pages between bad
/// ones, and then in steps that grow slowly. One search serves one table, and its attempts are bounded.
class TRowIDSearch {
public:
    /// True when the first row from that id on can be read, and when there is none.
    using TProbe = std::function<bool(qint64 rowID)>;

    explicit TRowIDSearch(TProbe probe) : FProbe(std::move(probe)) {}

    /// The lowest id from `first` on that was found to pass the probe.
    std::optional<qint64> FindReadable(qint64 first);

private:
    bool Passes(qint64 rowID) { return FAttemptsLeft-- > 0 && FProbe(rowID); }
    std::optional<qint64> FindBetween(qint64 first, qint64 last);
    /// In either direction, both ends included.
    std::optional<qint64> Walk(qint64 from, qint64 to);
    /// An id that passes while the one before it does not.
    qint64 Bisect(qint64 failing, qint64 passing);

    TProbe FProbe;
    qint64 FAttemptsLeft = 50'000'000;
};
