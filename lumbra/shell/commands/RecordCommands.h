#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

class TDLSQLDataSet;
class TZentDBGrid;

/// The commands on the rows of the current grid. They work on the connection and the schema that those rows come
/// from, which need not be the current database. A command without its grid, dataset or field does nothing.
class TRecordCommands : public TCommandGroup {
public:
    explicit TRecordCommands(TLumbraMainViewModel& main);

private:
    void AnswerEditors();
    void AnswerWithGrid(const QString& actionName, std::function<void(TZentDBGrid&)> handler);
    /// For rows of a database; other rows raise EInvalidCast.
    void AnswerWithRows(const QString& actionName, std::function<void(TDLSQLDataSet&)> handler);

    void SetCellsToValue(TZentDBGrid& grid);
    void GenerateRandomData(TDLSQLDataSet& rows);
    void SelectColumns(TDLSQLDataSet& rows);
    void ShowColumnsKeepingFilter(TDLSQLDataSet& rows, const QStringList& names);
};
