#pragma once

#include "platform/data/FieldType.h"
#include "platform/rtl/Object.h"
#include "platform/rtl/Variants.h"

#include <memory>

class TDataSet;
class TRecordBuffer;

enum TFieldKind { fkData, fkCalculated, fkLookup, fkInternalCalc };

/// What a value's text is wanted for: the display text may be rounded or a placeholder, the edit text
/// is accepted back by SetText.
enum class TTextForm { Display, Edit };

/// One column of a dataset, and the way to its value in the current record.
/// Owned by the dataset's TFields; main thread. Writing needs the dataset in edit or insert state, and
/// a value that does not fit the type raises EDatabaseError. A field's size never cuts a value.
class TField : public TObject {
    Q_OBJECT
public:
    TFieldType GetDataType() const { return FDataType; }
    TDataSet* GetDataSet() const { return FDataSet; }
    /// Position among the dataset's fields, -1 without a dataset.
    int GetIndex() const;
    void SetIndex(int index);
    /// Position of the value in the records of the open dataset, whatever SetIndex does meanwhile; else -1.
    int GetValueIndex() const { return FValueIndex; }

    const QString& GetFieldName() const { return FFieldName; }
    void SetFieldName(const QString& name);
    TFieldKind GetFieldKind() const { return FFieldKind; }
    void SetFieldKind(TFieldKind kind);
    /// The source column's name, where it is known.
    const QString& GetOrigin() const { return FOrigin; }
    void SetOrigin(const QString& origin) { FOrigin = origin; }
    /// The declared length of a text or blob, 0 for none.
    int GetSize() const { return FSize; }
    void SetSize(int size) { FSize = size; }
    int GetPrecision() const { return FPrecision; }
    void SetPrecision(int precision) { FPrecision = precision; }
    bool GetRequired() const { return FRequired; }
    void SetRequired(bool required) { FRequired = required; }
    /// Binds editors and grids; code may still write the field.
    bool GetReadOnly() const { return FReadOnly; }
    void SetReadOnly(bool readOnly) { FReadOnly = readOnly; }
    /// A person may edit this field now.
    bool GetCanModify() const;

    /// The field name unless another label was set.
    QString GetDisplayLabel() const { return FDisplayLabel.isEmpty() ? FFieldName : FDisplayLabel; }
    void SetDisplayLabel(const QString& label);
    QString GetDisplayName() const { return GetDisplayLabel(); }
    const QString& GetDisplayFormat() const { return FDisplayFormat; }
    void SetDisplayFormat(const QString& format);
    bool GetVisible() const { return FVisible; }
    void SetVisible(bool visible);
    virtual bool IsBlob() const { return false; }
    virtual bool IsNumber() const { return false; }

    bool IsNull() const;
    /// Makes the value Null.
    void Clear() { SetAsVariant({}); }
    QVariant GetAsVariant() const;
    void SetAsVariant(const QVariant& value);
    /// The value before the edit in progress; Null while inserting.
    QVariant GetOldValue() const;

    // Null reads as the empty text, 0 or false.
    QString GetAsString() const;
    void SetAsString(const QString& value) { SetAsVariant(value); }
    /// As GetAsString, except that a binary value is read as UTF-16.
    virtual QString GetAsWideString() const { return GetAsString(); }
    bool GetAsBoolean() const;
    void SetAsBoolean(bool value) { SetAsVariant(value); }
    int GetAsInteger() const;
    void SetAsInteger(int value) { SetAsVariant(value); }
    qint64 GetAsLargeInt() const;
    void SetAsLargeInt(qint64 value) { SetAsVariant(value); }
    double GetAsFloat() const;
    void SetAsFloat(double value) { SetAsVariant(value); }
    Currency GetAsCurrency() const;
    TDateTime GetAsDateTime() const;
    /// A binary value as it is, any other as the UTF-8 of its text.
    QByteArray GetAsBytes() const;
    void SetAsBytes(const QByteArray& value) { SetAsVariant(value); }

    /// The value as it is stored, even where that does not fit the type. Fetches nothing: binary values and those
    /// not fetched yet show a placeholder.
    QString GetDisplayText() const;
    QString GetText() const { return GetAsString(); }
    void SetText(const QString& text) { SetAsString(text); }

    /// The value and its text in another record of the dataset, for grids; nothing is fetched.
    QVariant ValueIn(const TRecordBuffer& record) const;
    QString TextIn(const TRecordBuffer& record, TTextForm form) const;
    /// What an editor begins with: the closing zeros that the user sees are those that he takes off from the end.
    QString EditedTextIn(const TRecordBuffer& record) const;
    /// The value is bytes, or not fetched yet: it has no text to show or to type over.
    bool IsBinaryIn(const TRecordBuffer& record) const;

protected:
    explicit TField(TFieldType dataType) : FDataType(dataType) {}

    /// A value in the form that records take for this type, or EConvertError. Null never gets here, nor
    /// does a blank text unless the type can hold one.
    virtual QVariant ToRecordValue(const QVariant& value) const = 0;
    /// What callers get for a record's value that is not Null.
    virtual QVariant FromRecordValue(QVariant value) const { return value; }
    /// The text of a record's value that is not Null.
    virtual QString FormatValue(const QVariant& value, TTextForm) const { return VarToStr(value); }

private:
    friend class TFields;

    TDataSet& RequireDataSet() const;
    QVariant GetRecordValue() const;
    void LayoutChanged();

    TFieldType FDataType;
    TFieldKind FFieldKind = fkData;
    TDataSet* FDataSet = nullptr;
    int FValueIndex = -1;
    QString FFieldName;
    QString FOrigin;
    QString FDisplayLabel;
    QString FDisplayFormat;
    int FSize = 0;
    int FPrecision = 0;
    bool FRequired = false;
    bool FReadOnly = false;
    bool FVisible = true;
};

/// Creates a field of the given type.
using TFieldClass = std::unique_ptr<TField> (*)(TFieldType type);

template <class TConcreteField>
std::unique_ptr<TField> FieldClassOf(TFieldType type)
{
    return std::make_unique<TConcreteField>(type);
}

/// The class that datasets use for a type; null for a type that has none.
TFieldClass GetDefaultFieldClass(TFieldType type);
/// Replaces it for the whole process.
void SetDefaultFieldClass(TFieldType type, TFieldClass fieldClass);
