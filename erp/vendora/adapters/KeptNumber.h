#pragma once

#include "erp/vendora/adapters/Shop.h"

/// A number that an integration needs in later passes too. It lies in a file of the home folder, because the service is
/// restarted every half hour. Failures raise EStreamError.
class TKeptNumber {
public:
    /// `name` begins that of the file.
    TKeptNumber(const TShopSession& session, const QString& name);

    /// Nothing where none is kept, and 0 for a file that is no number.
    std::optional<qint64> Get() const { return FNumber; }
    /// Without a number, the file goes.
    void Keep(std::optional<qint64> number);

private:
    const QString FFileName;
    std::optional<qint64> FNumber;
};
