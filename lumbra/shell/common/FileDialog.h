#pragma once

#include <QString>

#include <optional>

class IKeyValueSettings;

enum class TFileDialogMode { Open, Save };

/// A kind of document that the program opens and saves.
struct TFileKind {
    /// Translated: "SQL files".
    QString Description;
    /// "*.sql"
    QString Pattern;
    /// Under this key the folder that was used last is remembered.
    QString FolderKey;
};

/// Asks for a file, starting in the folder of `fileName` or else in the one that was used last.
/// Nothing when the user cancels.
std::optional<QString> ShowFileDialog(const TFileKind& kind, IKeyValueSettings& storedValues, TFileDialogMode mode,
                                      const QString& fileName = {});
