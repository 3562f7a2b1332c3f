#pragma once

#include <QString>

class TDLSQLiteMetadata;

/// A plain-text outline of the database as the model has it now: its file, then a block for each table, view and
/// virtual table. Every line ends in CR LF. Empty without a connection. Main thread only.
QString BuildSchemaReport(const TDLSQLiteMetadata& metadata);
