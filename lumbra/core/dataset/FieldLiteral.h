#pragma once

#include <QString>

#include <optional>

class TField;

/// The field's value as it is written in SQL; none for a type that has no literal.
std::optional<QString> FieldToSQLLiteral(const TField& field);
