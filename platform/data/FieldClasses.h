#pragma once

#include "platform/data/Field.h"

class QIODevice;

/// A whole number that may have more digits than a double keeps.
bool IsBeyondDouble(const QVariant& value);

/// Text of any length; an empty text is a value, not Null. Serves ftString and ftWideString.
class TStringField : public TField {
    Q_OBJECT
public:
    explicit TStringField(TFieldType type = ftWideString) : TField(type) {}

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
};

/// A whole number: 64 bits wide for ftLargeint, 32 bits for the other integer types.
/// Here and in all further classes but the blob and memo fields, an empty text means Null.
class TIntegerField : public TField {
    Q_OBJECT
public:
    explicit TIntegerField(TFieldType type = ftLargeint) : TField(type) {}
    bool IsNumber() const override { return true; }

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
};

/// True or false; typed as any beginning of those words, or as a number.
class TBooleanField : public TField {
    Q_OBJECT
public:
    explicit TBooleanField(TFieldType type = ftBoolean) : TField(type) {}

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
};

/// What a person writes for yes and no, in English or in the program's language, or a number. None for any other text.
std::optional<bool> TryStrToYesOrNo(const QString& text);

/// A double, or a whole number too large for one, written with the user's decimal separator. A display format such as
/// "0.00" or "#,##0.0#" shapes the display text; the edit text always has every digit.
class TFloatField : public TField {
    Q_OBJECT
public:
    explicit TFloatField(TFieldType type = ftFloat) : TField(type) {}
    bool IsNumber() const override { return true; }

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
    QString FormatValue(const QVariant& value, TTextForm form) const override;
};

/// An amount of money, exact to four decimals.
class TCurrencyField : public TFloatField {
    Q_OBJECT
public:
    explicit TCurrencyField(TFieldType type = ftCurrency) : TFloatField(type) {}

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
    QString FormatValue(const QVariant& value, TTextForm form) const override;
};

/// A date, a time of day or both, by the field's type.
class TDateTimeField : public TField {
    Q_OBJECT
public:
    explicit TDateTimeField(TFieldType type = ftDateTime) : TField(type) {}

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
    QString FormatValue(const QVariant& value, TTextForm form) const override;
};

/// A GUID. It reads as 38 characters in braces and accepts that text, with or without them, or a QUuid.
class TGuidField : public TField {
    Q_OBJECT
public:
    explicit TGuidField(TFieldType type = ftGuid) : TField(type) {}

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
    QVariant FromRecordValue(QVariant value) const override { return FormatValue(value, TTextForm::Edit); }
    QString FormatValue(const QVariant& value, TTextForm form) const override;
};

/// Bytes of any length; no bytes are a value, not Null. A text is stored as UTF-8.
class TBlobField : public TField {
    Q_OBJECT
public:
    explicit TBlobField(TFieldType type = ftBlob) : TField(type) {}
    bool IsBlob() const override { return true; }

    QString GetAsWideString() const override;
    /// Takes all that is left in the stream.
    void LoadFromStream(QIODevice& stream);
    void SaveToStream(QIODevice& stream) const;

protected:
    QVariant ToRecordValue(const QVariant& value) const override;
};

/// A text without declared length, shown whole. Serves ftMemo and ftWideMemo.
class TMemoField : public TStringField {
    Q_OBJECT
public:
    explicit TMemoField(TFieldType type = ftWideMemo) : TStringField(type) {}
    bool IsBlob() const override { return true; }
};
