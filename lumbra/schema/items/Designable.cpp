#include "lumbra/schema/items/Designable.h"

namespace {

const QString GeneratedSQLName = QStringLiteral("GeneratedSQL");

} // namespace

const QString& TDesignable::GetGeneratedSQL() const
{
    if (!FGeneratedSQL)
        FGeneratedSQL = GenerateSQL();
    return *FGeneratedSQL;
}

void TDesignable::SetChangeScript(const QString& value)
{
    if (std::exchange(FChangeScript, value) != value)
        FItem.NotifyPropertyChanged("ChangeScript");
}

void TDesignable::EndUpdate()
{
    if (FLockCount > 0 && --FLockCount == 0 && std::exchange(FChangedWhileLocked, false))
        Regenerate();
}

TQualifiedName TDesignable::GetDesignedName() const
{
    TQualifiedName name = SplitQualifiedName(FItem.GetName());
    const QString formerSchema = Stored ? Stored->Name.Schema : MainSchemaName;
    if (name.Schema.isEmpty())
        name.Schema = formerSchema;
    if (WantsTemporary() == true)
        name.Schema = TempSchemaName;
    else if (WantsTemporary() == false && IsTempSchema(formerSchema) && IsTempSchema(name.Schema))
        name.Schema = MainSchemaName;
    return name;
}

void TDesignable::PropertyChanged(const QString& propertyName)
{
    if (FLockCount > 0)
        FChangedWhileLocked = true;
    else if (propertyName != GeneratedSQLName)
        Regenerate();
}

void TDesignable::CopyDesignState(const QObject* source)
{
    const auto& other = *CheckedCast<const TDesignable>(source);
    Stored = other.Stored;
    IsIncomplete = other.IsIncomplete;
}

void TDesignable::Regenerate()
{
    if (FGeneratedSQL) {
        const QString text = GenerateSQL();
        if (std::exchange(*FGeneratedSQL, text) == text)
            return;
    }
    FItem.NotifyPropertyChanged(GeneratedSQLName);
}
