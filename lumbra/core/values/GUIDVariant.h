#pragma once

// A GUID travels in a variant as a QUuid.

#include <QUuid>
#include <QVariant>

#include <optional>

/// In braces, with upper-case digits.
QString GUIDToString(const QUuid& value);
/// Only the form in braces is a GUID.
std::optional<QUuid> TryStringToGUID(QStringView text);
/// Raises EConvertError.
QUuid StringToGUID(QStringView text);

bool VarIsGUID(const QVariant& value);
/// Any other value is read as text.
QUuid VarToGUID(const QVariant& value);
/// By their stored bytes. Raises EVariantError unless both are GUIDs.
int CompareGUIDVariants(const QVariant& left, const QVariant& right);
