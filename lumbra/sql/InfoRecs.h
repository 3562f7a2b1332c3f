#pragma once

#include "platform/data/FieldType.h"

#include <QList>
#include <QString>

/// One table that a SELECT reads. The parser fills the first three, each quoted where it needs to be;
/// the connection fills the rest.
struct TTableInfoRec {
    QString DatabaseName;
    QString TableName;
    QString TableAlias;
    /// The result column that holds the table's row id; -1 for none.
    int RowIDIndex = -1;
    QString RowIDField;
    QString KeyFieldNames;
    QString OriginKeyFieldNames;
};

/// One result column of a SELECT. The parser fills `TableIndex`, `IsStar`, `FieldName` and `FieldAlias`, without
/// quotes; the connection fills the rest.
struct TFieldInfoRec {
    /// Into the table records; -1 for none.
    int TableIndex = -1;
    /// Stands for all columns. The name doesn't tell: a column can be called "*".
    bool IsStar = false;
    /// Empty for an expression.
    QString FieldName;
    QString OriginalFieldName;
    QString FieldAlias;
    QString FinalName;
    QString DeclaredType;
    TFieldType DataType = ftUnknown;
    bool Hidden = false;
};

using TTableInfoRecs = QList<TTableInfoRec>;
using TFieldInfoRecs = QList<TFieldInfoRec>;

struct TSelectInfo {
    TFieldInfoRecs Fields;
    TTableInfoRecs Tables;
};
