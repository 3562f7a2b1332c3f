#include "lumbra/formats/TextImportTargets.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/formats/TextValues.h"
#include "platform/rtl/Format.h"

void TTextImportTargetDataSet::AddRow(const QVariantList& values)
{
    FDataSet.AppendFilled([&] {
        for (qsizetype column = 0; column < std::min(values.size(), FFields.size()); ++column) {
            TField* field = FFields.at(column);
            const QString text = values[column].toString();
            // Where a value says nothing, all but a text field keep their default.
            if (!field || (text.isEmpty() && !TextFieldTypes.Contains(field->GetDataType())))
                continue;
            VarIsNull(values[column]) ? field->Clear() : AssignText(*field, text, FSettings);
        }
    });
    if (auto* dataSet = qobject_cast<TDLDataSet*>(&FDataSet))
        dataSet->DiscardData(BinaryFieldTypes);
}

void TTextImportTargetStore::AddRow(const QVariantList& values)
{
    std::unique_ptr<TDLRecData> record = FDataSet.CreateRecData();
    for (qsizetype column = 0; column < std::min(values.size(), FFields.size()); ++column)
        record->SetField(*FFields.at(column), values[column]);
    FDataSet.InternalAddRecData(std::move(record));
}

void TTextImportDestSQL::SetColumns(const QStringList& names, const QList<TField*>& fields)
{
    FFields = fields;
    FSQL = Format("insert into %s(%s) values(%s)", RequoteQualifiedName(FTableName), JoinQuotedNames(names),
                  QStringList(names.size(), "?").join(", "));
}

void TTextImportDestSQL::AddRow(const QVariantList& values)
{
    TParams params;
    for (qsizetype column = 0; column < FFields.size(); ++column) {
        const QVariant value = values.value(column);
        if (VarIsNull(value))
            params.Add().SetValue(value, ftWideString);
        else
            params.Add().SetValue(ToParamValue(value.toString(), FFields.at(column)));
    }
    FOnCallback(FSQL, params);
}

QVariant TTextImportDestSQL::ToParamValue(const QString& text, const TField* field) const
{
    if (field && TextFieldTypes.Contains(field->GetDataType()))
        return text;
    if (const std::optional<QByteArray> bytes = TryReadBlobLiteral(text))
        return *bytes;
    const QVariant number = field && field->IsNumber() ? ReadNumber(text, FSettings) : QVariant();
    return VarIsNull(number) ? text : number;
}
