#include "erp/foundation/Changes.h"

bool ReadWaitingForChanges(TFirebirdConnection& erp, const std::function<void()>& read, std::chrono::seconds patience)
{
    try {
        erp.RunInTransaction(read, {TFirebirdRead::WaitForChanges, patience});
        return true;
    } catch (const EFirebirdError& failure) {
        if (!failure.IsLockConflict())
            throw;
    }
    erp.RunInTransaction(read);
    return false;
}

TChanges<TFirebirdRows> ReadChanges(TFirebirdConnection& erp, const QString& highestSql, const QString& selectSql,
                                    const TFirebirdParams& params, std::chrono::seconds patience)
{
    const auto readHighest = [&] { return erp.Open(highestSql, params).Row(0).Field(0).AsInt64(); };
    const auto select = [&](qint64 upTo) { return erp.Open(selectSql, params + TFirebirdParams{{"UPTO", upTo}}); };
    return ReadChanges(erp, readHighest, select, patience);
}
