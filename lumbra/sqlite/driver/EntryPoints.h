#pragma once

#include <sqlite3.h>

// sqlite3.h leaves these out unless the library was built with encryption.
extern "C" {
int sqlite3_key(sqlite3* db, const void* key, int size);
int sqlite3_rekey(sqlite3* db, const void* key, int size);
int sqlite3_key_v2(sqlite3* db, const char* schema, const void* key, int size);
int sqlite3_rekey_v2(sqlite3* db, const char* schema, const void* key, int size);
}

// clang-format off
#define SQLITE_REQUIRED_ENTRY_POINTS(X)                                                                                \
    X(initialize) X(shutdown) X(libversion) X(threadsafe) X(free) X(mprintf)                                           \
    X(open) X(open16) X(open_v2) X(close) X(db_config) X(db_readonly) X(get_autocommit) X(interrupt)                   \
    X(busy_handler) X(busy_timeout) X(progress_handler) X(errcode) X(errmsg) X(errmsg16)                               \
    X(changes) X(total_changes) X(last_insert_rowid) X(exec) X(get_table) X(free_table) X(complete) X(complete16)      \
    X(prepare) X(prepare16) X(prepare_v2) X(prepare16_v2) X(step) X(reset) X(finalize) X(stmt_readonly)                \
    X(bind_parameter_count) X(bind_parameter_name) X(bind_parameter_index)                                             \
    X(bind_blob) X(bind_double) X(bind_int) X(bind_int64) X(bind_null) X(bind_text) X(bind_text16)                     \
    X(data_count) X(column_count) X(column_name) X(column_name16) X(column_decltype) X(column_decltype16)              \
    X(column_type) X(column_blob) X(column_bytes) X(column_bytes16) X(column_double) X(column_int) X(column_int64)     \
    X(column_text) X(column_text16)                                                                                    \
    X(collation_needed) X(collation_needed16) X(create_collation) X(create_collation_v2) X(create_collation16)         \
    X(create_function) X(create_function16) X(user_data) X(create_module) X(create_module_v2) X(declare_vtab)          \
    X(result_blob) X(result_double) X(result_error) X(result_error16) X(result_int) X(result_int64) X(result_null)     \
    X(result_text) X(result_text16) X(result_text16be) X(result_text16le) X(result_value)                              \
    X(value_type) X(value_blob) X(value_bytes) X(value_bytes16) X(value_double) X(value_int) X(value_int64)            \
    X(value_text) X(value_text16) X(value_text16be) X(value_text16le)                                                  \
    X(enable_load_extension) X(load_extension) X(auto_extension) X(reset_auto_extension) X(set_authorizer)

#define SQLITE_OPTIONAL_ENTRY_POINTS(X)                                                                                \
    X(backup_init) X(backup_step) X(backup_finish) X(backup_remaining) X(backup_pagecount)                             \
    X(key) X(rekey) X(key_v2) X(rekey_v2) X(profile) X(txn_state) X(commit_hook) X(file_control)                       \
    X(extended_errcode)
// clang-format on

/// The C interface of a loaded SQLite library: one member for each function, under the function's own
/// name. All are null while nothing is loaded; the optional ones stay null where the library lacks them.
struct TSQLite3EntryPoints {
#define DECLARE_ENTRY_POINT(name) decltype(&::sqlite3_##name) sqlite3_##name = nullptr;
    SQLITE_REQUIRED_ENTRY_POINTS(DECLARE_ENTRY_POINT)
    SQLITE_OPTIONAL_ENTRY_POINTS(DECLARE_ENTRY_POINT)
#undef DECLARE_ENTRY_POINT
};
