#include "lumbra/sqlite/ShadowTables.h"

#include "platform/rtl/Text.h"

#include <QHash>

namespace {

const QStringList FtsModules = {"fts3", "fts4", "fts5"};
const QStringList RtreeModules = {"rtree", "rtree_i32", "geopoly"};

const QHash<QString, QStringList> ModulesByEnding = {
    {"content", FtsModules},
    {"segdir", {"fts3", "fts4"}},
    {"segments", {"fts3", "fts4"}},
    // An FTS3 table gets this one with its first merge.
    {"stat", {"fts3", "fts4"}},
    {"docsize", FtsModules},
    {"config", {"fts5"}},
    {"data", {"fts5"}},
    {"idx", {"fts5"}},
    {"node", RtreeModules},
    {"rowid", RtreeModules},
    {"parent", RtreeModules},
};

} // namespace

std::optional<TShadowName> SplitShadowName(const QString& tableName)
{
    const qsizetype underscore = tableName.lastIndexOf(u'_');
    if (underscore <= 0)
        return std::nullopt;
    return TShadowName{tableName.first(underscore), tableName.sliced(underscore + 1)};
}

bool IsFtsModule(const QString& module)
{
    return FtsModules.contains(LowerCase(module));
}

QStringList ModulesWithShadow(const QString& ending)
{
    return ModulesByEnding.value(LowerCase(ending));
}
