#pragma once

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/objects/ObjectProperties.h"

// Tables, views, indexes and triggers carry their names in display form: quoted unless plain, and tables and views
// outside "main" with their schema in front. Names of columns, constraints and parent tables are bare.

/// The declared type of a property that holds a name; it selects TIdentifierPropertyComparer.
struct TIdentString {
    Q_GADGET
    Q_PROPERTY(QString Value MEMBER Value)

public:
    using TStoredAs = QString;

    TIdentString(QString value = {}) : Value(std::move(value)) {}
    operator const QString&() const { return Value; }
    bool operator==(const TIdentString&) const = default;

    QString Value;
};

/// Compares names without regard to their quotes, but with regard to case:
/// renaming t to T is a change, writing it as [t] is none.
class TIdentifierPropertyComparer : public TPropertyComparer {
public:
    QMetaType GetTypeInfo() const override { return QMetaType::fromType<TIdentString>(); }
    bool SameProperty(const QObject* source, const QObject* target, const TPropertyInfo& property) const override;
};

inline const QString MainSchemaName = QStringLiteral("main");
inline const QString TempSchemaName = QStringLiteral("temp");

bool IsTempSchema(const QString& schema);
/// The bare parts of a display name; the schema is "main" where it names none.
TQualifiedName SplitObjectName(const QString& displayName);
QString DisplayName(const TQualifiedName& name);
/// For a statement: both parts quoted.
QString QuoteName(const TQualifiedName& name);
/// Equal for all spellings under which SQLite finds one object.
QString ObjectKey(const TQualifiedName& name);
