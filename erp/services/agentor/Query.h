#pragma once

#include "platform/firebird/Connection.h"
#include "platform/net/rest/RestInputs.h"

/// A method that answers with the rows of one statement, whose parameters are the inputs under their names.
/// The app relies on the names and the order of the columns.
struct TQueryMethod {
    QString Name;
    QList<TRestInput> Inputs;
    QString Sql;
    /// For a download that hands the app a change counter: the statement for the highest one, which is :UPTO in `Sql`.
    QString HighestCounter = {};
    /// Converts parameters before the statement runs.
    std::function<void(TFirebirdConnection&, TFirebirdParams&)> Prepare = {};
    /// The file in the home folder that tells of the last failure.
    QString ErrorFile = {};
};

QList<TQueryMethod> CatalogueMethods();
QList<TQueryMethod> StockMethods();
QList<TQueryMethod> HistoryMethods();

// Pieces of statements. A text that a statement makes up would be a CHAR, padded with blanks: these give a VARCHAR.

/// The pattern once for each size, "##" standing for 01 to 14, with commas between them.
QString ForSizes(const QString& pattern);
/// The columns of a list such as "COL_APE, COL_EMA" under their own names, with an empty text for null.
QString OrEmpty(const QString& columns);
/// A date as year-month-day, empty for null. Without a name, the value is a column and keeps its own.
QString DateText(const QString& value, const QString& name = {});
QString AsVarChar(const QString& value, int length, const QString& name);

/// The condition on REPRESENTANTEEMPRESAPAUTA for the price lists of :Representante.
inline const QString OwnPriceLists = "REE_EMP = 1 and REE_FIL = 1 and REE_DMR = 'S' and REE_REP = :Representante";
/// The price lists with the models that they offer.
inline const QString PriceListModels =
    "REPRESENTANTEEMPRESAPAUTA "
    "inner join EMPRESAPAUTAMODELOARTIGO on EPM_EMP = REE_EMP and EPM_PAT = REE_PAT and EPM_ATG = 1 ";
