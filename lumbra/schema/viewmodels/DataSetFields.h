#pragma once

#include <QStringList>

class TDLQuery;
class TDLTable;

enum class TRecordNumbers { Hide, Show };

/// Gives the dataset new fields for its table's columns as they are now, and opens it.
/// `columnOrder` lists those to show, the record number as RowIndexFieldName; it is ignored when it is empty or names
/// a column that is gone. Fields that keep it from opening give way to the default ones. A filter by a column that is
/// gone is dropped.
void RebuildDataSetFields(TDLTable& dataSet, const QStringList& columnOrder, TRecordNumbers recordNumbers);
/// The same for a query. A script, a write or a pragma is opened only if it is closed; its fields are then arranged,
/// and it gets no record number.
void RebuildDataSetFields(TDLQuery& dataSet, const QStringList& columnOrder, TRecordNumbers recordNumbers);

/// True for a failure that only says that the file or the connection is in use just now.
bool IsLockFailure(const std::exception& failure);
