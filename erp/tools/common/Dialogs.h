#pragma once

// The tools' messages and questions, in Portuguese. Each waits for its answer; main thread only.

#include <QString>

#include <optional>

void Inform(const QString& text);
void ShowError(const QString& text);
/// True for "Sim".
bool Confirm(const QString& question);

/// These are empty when the user cancels.
std::optional<QString> AskText(const QString& title, const QString& label);
std::optional<QString> ChooseFolder(const QString& start = {});

struct TFileKind {
    QString Filter;
    QString DefaultSuffix;
};

inline const TFileKind FirebirdDatabaseFile{"(*.FDB) Firebird DataBase (*.FDB)", "fdb"};

/// Also takes a typed path of a file that cannot be seen: a database may lie where only its server can look.
std::optional<QString> ChooseFile(const TFileKind& kind, const QString& startFolder = {});
