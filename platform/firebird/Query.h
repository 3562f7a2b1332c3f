#pragma once

#include "platform/firebird/Connection.h"

#include <QStringList>

#include <memory>

/// A statement that is prepared at its first use and can then run many times. Only the `:NAME`s that get a
/// value at that first use become parameters: the others may be variables of an EXECUTE BLOCK or a trigger.
/// It must not outlive its connection. Failures raise EFirebirdError.
class TFirebirdQuery {
public:
    TFirebirdQuery(TFirebirdConnection& connection, QString sql);
    ~TFirebirdQuery();

    /// The rows of a SELECT, or the one row of a RETURNING clause or of an executed procedure.
    TFirebirdRows Open(const TFirebirdParams& params = {});
    /// Returns the number of rows inserted, changed or deleted.
    qint64 ExecSQL(const TFirebirdParams& params = {});

private:
    class TStatement;

    TFirebirdConnection& FConnection;
    QString FSql;
    std::unique_ptr<TStatement> FStatement;
};
