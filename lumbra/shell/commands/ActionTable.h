#pragma once

#include <span>

struct TCommandState;

enum TActionTrait {
    /// Hidden while the focus is in a grid's filter row.
    atNeedsRecord = 1 << 0,
    /// Leaves its key to a grid's filter row and cell editors.
    atYieldsKey = 1 << 1,
    /// Has its key only while an SQL tab is selected.
    atKeyInSQLTab = 1 << 2
};

/// One command of the main window, without what it does: a command group answers it by its name.
struct TActionRow {
    const char* Name;
    const char* Caption;
    const char* ImageName;
    /// Null for a command that is always enabled, or that whoever answers it enables.
    bool (*Enabled)(const TCommandState&) = nullptr;
    /// As QKeySequence reads it.
    const char* Shortcut = "";
    int Traits = 0;
};

std::span<const TActionRow> ActionTable();
