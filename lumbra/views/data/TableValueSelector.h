#pragma once

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "lumbra/views/viewers/SideButtonsForm.h"
#include "platform/data/DataSource.h"

/// Shows the parent table of a foreign key and lets the user pick a row. It lives for one call. Main thread only.
class TfrmTableValueSelector : public TSideButtonsForm {
    Q_OBJECT
public:
    /// `value` is a stored value: the key to start on, and afterwards the chosen one. True when that is another.
    /// A table that cannot be read raises before anything is shown.
    static bool SelectTableValue(TDLSQLiteDatabase& database, const TQualifiedName& table, const QString& fieldName,
                                 QVariant& value);

private:
    TfrmTableValueSelector(TDLSQLiteDatabase& database, const TQualifiedName& table, const QString& fieldName);

    void CreateGrid();
    QVariant CurrentKey();
    void GoToKey(const QVariant& key);
    void GoToFirstText();

    TDLQuery FQuery;
    TDataSource FDataSource;
    QString FFieldName;
    QVariant FKeyBeforeSort;
};
