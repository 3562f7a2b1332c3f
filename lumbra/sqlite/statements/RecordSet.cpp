#include "lumbra/sqlite/statements/RecordSet.h"

#include "platform/rtl/Exceptions.h"

void TRecordSet::Clear()
{
    FNames.clear();
    FRecs.clear();
}

void TRecordSet::AddField(const QString& name)
{
    Assert(FRecs.isEmpty(), "TRecordSet: Adding column is not allowed if result set not empty.");
    FNames.append(name);
}

void TRecordSet::Append()
{
    FRecs.append(QStringList(FNames.size(), QString()));
}

QString TRecordSet::GetValue(qsizetype recNo, qsizetype fieldNo) const
{
    CheckCell(recNo, fieldNo);
    return FRecs[recNo][fieldNo];
}

void TRecordSet::SetValue(qsizetype recNo, qsizetype fieldNo, const QString& value)
{
    CheckCell(recNo, fieldNo);
    FRecs[recNo][fieldNo] = value;
}

QString TRecordSet::GetValueByName(qsizetype recNo, const QString& fieldName) const
{
    return GetValue(recNo, FieldNo(fieldName));
}

void TRecordSet::SetValueByName(qsizetype recNo, const QString& fieldName, const QString& value)
{
    SetValue(recNo, FieldNo(fieldName), value);
}

QStringList TRecordSet::GetColumn(const QString& fieldName) const
{
    QStringList values;
    for (qsizetype recNo = 0; recNo < FRecs.size(); ++recNo)
        values.append(GetValueByName(recNo, fieldName));
    return values;
}

qsizetype TRecordSet::FieldNo(const QString& fieldName) const
{
    for (qsizetype fieldNo = 0; fieldNo < FNames.size(); ++fieldNo) {
        if (FNames[fieldNo].compare(fieldName, Qt::CaseInsensitive) == 0)
            return fieldNo;
    }
    FailAssertion("TRecordSet: No column named " + fieldName);
}

void TRecordSet::CheckCell(qsizetype recNo, qsizetype fieldNo) const
{
    Assert(recNo >= 0 && recNo < FRecs.size() && fieldNo >= 0 && fieldNo < FNames.size());
}
