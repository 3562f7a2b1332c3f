#pragma once

#include <QStringList>

/// A small result held as texts, for catalog and pragma queries; NULL is the empty text.
/// A plain value. A bad index or an unknown column name raises EAssertionFailed.
class TRecordSet {
public:
    const QStringList& GetNames() const { return FNames; }
    const QList<QStringList>& GetRecs() const { return FRecs; }
    qsizetype GetRecordCount() const { return FRecs.size(); }

    void Clear();
    void AddField(const QString& name);
    /// A new row of empty texts.
    void Append();
    QString GetValue(qsizetype recNo, qsizetype fieldNo) const;
    void SetValue(qsizetype recNo, qsizetype fieldNo, const QString& value);
    QString GetValueByName(qsizetype recNo, const QString& fieldName) const;
    void SetValueByName(qsizetype recNo, const QString& fieldName, const QString& value);
    /// One column of all rows.
    QStringList GetColumn(const QString& fieldName) const;

private:
    qsizetype FieldNo(const QString& fieldName) const;
    void CheckCell(qsizetype recNo, qsizetype fieldNo) const;

    QStringList FNames;
    QList<QStringList> FRecs;
};
