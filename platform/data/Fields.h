#pragma once

#include "platform/data/Field.h"

#include <QHash>
#include <QList>

#include <memory>

/// The fields of one dataset, in order: `for (TField* field : dataSet.GetFields())`.
/// Owns them. Fields come and go only while the dataset is closed or opening; names are unique without
/// regard to the case of ASCII letters.
class TFields {
public:
    explicit TFields(TDataSet& dataSet) : FDataSet(dataSet) {}
    ~TFields();
    Q_DISABLE_COPY_MOVE(TFields)

    int GetCount() const { return int(FItems.size()); }
    TField& operator[](int index) const;
    auto begin() const { return FItems.begin(); }
    auto end() const { return FItems.end(); }
    int IndexOf(const TField& field) const;
    TField* FindField(const QString& name) const;

    /// The field needs its name by now.
    TField& Add(std::unique_ptr<TField> field);
    /// Destroys the field.
    void Remove(TField& field);
    void Clear();
    void Move(TField& field, int index);

    /// Fixes each field's place in the records; the dataset does it when it opens.
    void Bind();
    void Unbind();

private:
    friend class TField;

    void Rename(TField& field, const QString& name);
    void CheckNewName(const QString& name) const;

    TDataSet& FDataSet;
    QList<TField*> FItems;
    QHash<QString, TField*> FByFoldedName;
};
