#include "tests/support/engine/BareEngine.h"

#include "platform/rtl/Exceptions.h"

#include <dlfcn.h>
#include <sqlite3.h>

namespace {

void* FindEntryPoint(const char* name)
{
    static void* const library = dlopen("libsqlite3.so.0", RTLD_NOW | RTLD_LOCAL);
    void* address = library ? dlsym(library, name) : nullptr;
    Assert(address != nullptr, QString("SQLite is not installed, or lacks ") + name);
    return address;
}

#define ENTRY_POINT(name) decltype(&::sqlite3_##name) name = decltype(name)(FindEntryPoint("sqlite3_" #name))

struct TApi {
    ENTRY_POINT(open);
    ENTRY_POINT(close);
    ENTRY_POINT(errmsg);
    ENTRY_POINT(exec);
    ENTRY_POINT(prepare_v2);
    ENTRY_POINT(finalize);
    ENTRY_POINT(complete);
};

const TApi& Api()
{
    static const TApi api;
    return api;
}

int CollectRow(void* rows, int count, char** values, char** /*names*/)
{
    QStringList row;
    for (int i = 0; i < count; ++i)
        row += values[i] ? QString::fromUtf8(values[i]) : "NULL";
    static_cast<QStringList*>(rows)->append(row.join(u'|'));
    return SQLITE_OK;
}

} // namespace

TBareEngine::TBareEngine(const QString& script)
{
    Check(Api().open(":memory:", &FHandle));
    Run(script);
}

TBareEngine::~TBareEngine()
{
    Api().close(FHandle);
}

QStringList TBareEngine::Run(const QString& script)
{
    QStringList rows;
    Check(Api().exec(FHandle, script.toUtf8().constData(), CollectRow, &rows, nullptr));
    return rows;
}

QStringList TBareEngine::Program(const QString& statement)
{
    // The last column is a comment that may quote the text.
    QStringList program = Run("EXPLAIN " + statement);
    for (QString& instruction : program)
        instruction.truncate(instruction.lastIndexOf(u'|'));
    return program;
}

void TBareEngine::Prepare(const QByteArray& statement)
{
    sqlite3_stmt* prepared = nullptr;
    Check(Api().prepare_v2(FHandle, statement.constData(), -1, &prepared, nullptr));
    Api().finalize(prepared);
}

bool TBareEngine::IsComplete(const QByteArray& statement)
{
    return Api().complete(statement.constData()) != 0;
}

void TBareEngine::Check(int code) const
{
    if (code != SQLITE_OK)
        throw EDatabaseError(QString::fromUtf8(Api().errmsg(FHandle)));
}
