#include <sqlite3ext.h>

#include <csignal>

SQLITE_EXTENSION_INIT1

/// Adds the function answer(), which gives 42.
extern "C" int sample_init(sqlite3* db, char**, const sqlite3_api_routines* routines)
{
    SQLITE_EXTENSION_INIT2(routines)
    const auto answer = [](sqlite3_context* context, int, sqlite3_value**) { sqlite3_result_int(context, 42); };
    return sqlite3_create_function(db, "answer", 0, SQLITE_UTF8, nullptr, answer, nullptr, nullptr);
}

/// The same under the name that is looked for first when none is given.
extern "C" int sqlite3_extension_init(sqlite3* db, char** message, const sqlite3_api_routines* routines)
{
    return sample_init(db, message, routines);
}

/// Fails in a database that has no table "wanted", and so in every new one.
extern "C" int choosy_init(sqlite3* db, char** message, const sqlite3_api_routines* routines)
{
    SQLITE_EXTENSION_INIT2(routines)
    return sqlite3_exec(db, "select * from wanted", nullptr, nullptr, message);
}

/// Does what an extension does that calls a function which the library lacks.
extern "C" int crashing_init(sqlite3*, char**, const sqlite3_api_routines*)
{
    return std::raise(SIGSEGV);
}
