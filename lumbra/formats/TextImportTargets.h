#pragma once

#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/formats/TextImport.h"

class TField;

/// Takes the rows of a text import, and raises for one that it refuses.
class TTextImportTarget {
public:
    explicit TTextImportTarget(TFormatSettings settings) : FSettings(settings) {}
    virtual ~TTextImportTarget() = default;

    /// Before the first row: the names of the columns, and for each the dataset's field, or null.
    virtual void SetColumns(const QStringList& names, const QList<TField*>& fields) = 0;
    /// Texts and Nulls, perhaps fewer or more than there are columns.
    virtual void AddRow(const QVariantList& values) = 0;

protected:
    TFormatSettings FSettings;
};

/// Appends each row to an open dataset.
class TTextImportTargetDataSet : public TTextImportTarget {
public:
    TTextImportTargetDataSet(TDataSet& dataSet, TFormatSettings settings)
        : TTextImportTarget(settings), FDataSet(dataSet)
    {}

    void SetColumns(const QStringList&, const QList<TField*>& fields) override { FFields = fields; }
    void AddRow(const QVariantList& values) override;

private:
    TDataSet& FDataSet;
    QList<TField*> FFields;
};

/// Puts each row straight into the store of a dataset in memory that has one text field for each column.
/// The dataset shows the rows after a refresh.
class TTextImportTargetStore : public TTextImportTarget {
public:
    explicit TTextImportTargetStore(TDLMemDataSet& dataSet) : TTextImportTarget({}), FDataSet(dataSet) {}

    void SetColumns(const QStringList&, const QList<TField*>& fields) override { FFields = fields; }
    void AddRow(const QVariantList& values) override;

private:
    TDLMemDataSet& FDataSet;
    QList<TField*> FFields;
};

/// Makes an INSERT with parameters of each row.
class TTextImportDestSQL : public TTextImportTarget {
public:
    TTextImportDestSQL(QString tableName, TSQLCallbackEvent onCallback, TFormatSettings settings)
        : TTextImportTarget(settings), FTableName(std::move(tableName)), FOnCallback(std::move(onCallback))
    {}

    void SetColumns(const QStringList& names, const QList<TField*>& fields) override;
    void AddRow(const QVariantList& values) override;

private:
    QVariant ToParamValue(const QString& text, const TField* field) const;

    QString FTableName;
    TSQLCallbackEvent FOnCallback;
    QString FSQL;
    QList<TField*> FFields;
};
