#include "lumbra/schema/items/Identifier.h"

#include "platform/rtl/Text.h"

bool TIdentifierPropertyComparer::SameProperty(const QObject* source, const QObject* target,
                                               const TPropertyInfo& property) const
{
    return SameQualifiedName(property.GetValue(source).toString(), property.GetValue(target).toString(),
                             Qt::CaseSensitive);
}

bool IsTempSchema(const QString& schema)
{
    return SameText(schema, TempSchemaName);
}

TQualifiedName SplitObjectName(const QString& displayName)
{
    const TQualifiedName name = SplitQualifiedName(displayName);
    return {SchemaOrMain(name.Schema), name.Name};
}

QString DisplayName(const TQualifiedName& name)
{
    const QString own = QuoteNameIfNeeded(name.Name);
    return SameText(name.Schema, MainSchemaName) ? own : QuoteNameIfNeeded(name.Schema) + u'.' + own;
}

QString QuoteName(const TQualifiedName& name)
{
    return QuoteName(name.Schema, name.Name);
}

QString ObjectKey(const TQualifiedName& name)
{
    return LowerCase(name.Schema + QChar(QChar::Null) + name.Name);
}
