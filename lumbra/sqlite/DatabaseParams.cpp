#include "lumbra/sqlite/DatabaseParams.h"

#include "lumbra/sqlite/Database.h"

QString TSQLiteDatabaseParams::Read(const QString& pragma) const
{
    return FOwner.GetStringValue("pragma " + pragma);
}

void TSQLiteDatabaseParams::Write(const QString& pragma, const QString& value)
{
    FOwner.GetPragmaByName(pragma)->SetValue({}, value);
}
