#pragma once

// The ERP stamps each row that changes. A mark in the integration's row holds the highest stamp that was sent.

#include "erp/vendora/orders/Integration.h"

/// Its value is the highest stamp that a position of ECOMMERCEESTOQUE can have.
inline const QString StockStampSql = "select gen_id(GEN_ECE_UAT, 0) from RDB$DATABASE";

/// ReadChanges with the integration's parameters and patience. It logs when the mark has to stay.
TChanges<TFirebirdRows> ReadMarkedChanges(const TIntegration& integration, const QString& highestSql,
                                          const QString& selectSql, const TFirebirdParams& params = {});

/// Never backwards, where another installation was faster. To be called inside RunLocked.
void MoveMark(const TIntegration& integration, const QString& column, qint64 stamp);

/// An expression that gives the column for the size ECE_TAM: "PRO_Q" gives PRO_Q01 to PRO_Q14.
QString BySize(const QString& prefix, const QString& otherwise);
