#pragma once

#include "lumbra/ui/editor/commands/Commands.h"

#include <QKeyCombination>

#include <optional>
#include <vector>

/// A command and the key that gives it, or the two keys that give it one after the other.
struct TSynEditKeyStroke {
    TSynEditorCommand Command;
    QKeyCombination Key;
    std::optional<QKeyCombination> SecondKey = {};

    bool operator==(const TSynEditKeyStroke&) const = default;
};

/// The key bindings of one editor. Of two bindings for the same keys the older one holds.
class TSynEditKeyStrokes {
public:
    void Add(const TSynEditKeyStroke& stroke) { FStrokes.push_back(stroke); }
    void Remove(const TSynEditKeyStroke& stroke) { std::erase(FStrokes, stroke); }
    void Clear() { FStrokes.clear(); }
    void ResetDefaults();

    /// The command that `key` gives after `previous`, or else alone; `ecNone` if there is none.
    TSynEditorCommand Find(std::optional<QKeyCombination> previous, QKeyCombination key) const;
    bool BeginsChord(QKeyCombination key) const;

private:
    std::vector<TSynEditKeyStroke> FStrokes;
};
