#pragma once

#include "erp/vendora/adapters/KeptNumber.h"
#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/nitro/Session.h"

namespace Nitro {

/// A list that Nitro numbers, and gives from a number on. The highest number in the ERP says how far it has been
/// read, but a record that could not be written lies below it. The number before the first of these is therefore kept
/// apart.
class TNumberedFeed {
public:
    /// `name` begins that of the file. `highest` stands in the ERP.
    TNumberedFeed(TShopSession& session, const QString& name, qint64 highest)
        : FSession(session), FKept(session, name), FAfter(std::min(highest, FKept.Get().value_or(highest)))
    {}

    /// The number above which Nitro is to be asked.
    qint64 GetAfter() const { return FAfter; }

    /// Writes each record by itself. One that fails is reported under its name, and will be asked for again.
    template <class TRecord>
    void Write(QList<TRecord> records, qint64 TRecord::*number, const std::function<QString(const TRecord&)>& name,
               const std::function<void(const TRecord&)>& write)
    {
        // In this order, wherever the step ends, no record lies below one that was written.
        std::ranges::stable_sort(records, {}, number);
        std::optional<qint64> beforeFirstFailure;
        for (const TRecord& record : records) {
            const bool isWritten = AttemptOrder(FSession, name(record), [&] {
                RequireReadable(record);
                write(record);
            });
            if (!isWritten && !beforeFirstFailure) {
                // A number that could not be read itself lies above the one that was asked with, like all others.
                beforeFirstFailure = std::max(record.*number - 1, FAfter);
                FKept.Keep(beforeFirstFailure);
            }
        }
        FKept.Keep(beforeFirstFailure);
    }

private:
    TShopSession& FSession;
    /// A file that is no number has everything asked for again.
    TKeptNumber FKept;
    const qint64 FAfter;
};

} // namespace Nitro
