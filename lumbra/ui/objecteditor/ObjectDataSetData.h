#pragma once

#include "lumbra/core/dataset/MemDataSet.h"
#include "platform/rtl/Rtti.h"

#include <QMultiHash>

/// The first field of an object dataset, which counts the records from 1.
inline const QString RecNoFieldName = QStringLiteral("RecNo");

/// A property as its field holds it: an object as JSON, an enumeration or a set by its names.
QVariant ReadFieldValue(const QObject& object, const TPropertyInfo& property);
/// An empty text leaves an enumeration or an object as it is.
void WriteFieldValue(QObject& object, const TPropertyInfo& property, const QVariant& value);

/// A record that shows one object.
/// Its copies know that object too.
class TObjectRecData : public TDLRecData {
public:
    using TDLRecData::TDLRecData;

    /// Null while the record is being inserted, and once the object has left its list.
    QPointer<QObject> Object;
    /// The address under which the store finds the record, also when the object has ended unannounced.
    const QObject* Key = nullptr;
    /// The position at which a stored record has read its object; -1 while it has yet to.
    qint64 ReadAt = -1;

    void Assign(const TDLRecData& source) override;
};

/// The records of an object dataset. A record stays with its object wherever that moves, and so does its bookmark.
/// It reads the object only when it is asked for, so a change costs the same in a list of any length.
class TDLObjectDataSetData : public TDLMemDataSetData {
public:
    enum class TFieldChoice { Modified, All };

    TDLObjectDataSetData(TDLDataSet& dataSet, TClass itemClass);

    /// One record for each object, in their order; all of them read their objects anew.
    void Arrange(const QList<QObject*>& objects);
    void AppendObject(QObject* object);
    void ObjectChanged(const QObject* object);
    /// Its record stays, without values, until the next Arrange.
    void ObjectLeft(const QObject* object);
    /// Null when there is none.
    QObject* ObjectAt(qint64 position);

    void ObjectToRecord(const QObject& object, TDLRecData& record, qint64 position) const;
    /// Properties without a setter are left out.
    void RecordToObject(const TDLRecData& record, QObject& object, TFieldChoice choice) const;

    TFieldTypes SupportedTypes() const override { return RecordFieldTypes - BinaryFieldTypes; }
    TDLRecData* GetItems(qint64 position) override;
    void Insert(qint64 position, std::unique_ptr<TDLRecData> item) override;
    void Delete(qint64 position) override;
    void Clear() override;
    void Sort(const TField& field, Qt::SortOrder order) override;

private:
    TObjectRecData* RecordAt(qint64 position);

    std::vector<std::pair<const TField*, const TPropertyInfo*>> FColumns;
    const TField* FRecNoField = nullptr;
    QMultiHash<const QObject*, TObjectRecData*> FRecordsByObject;
};
