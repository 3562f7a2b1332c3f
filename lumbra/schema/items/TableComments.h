#pragma once

#include <QString>

/// The generated CREATE TABLE with the comments of the stored one, each at its column or constraint. Columns are found
/// by name, so both texts must write a column that they share under the same one.
/// The comments of a deleted column go with it. The statement means the same with them as without.
QString WithStoredComments(const QString& createSQL, const QString& storedSQL);
