#pragma once

#include <QByteArray>
#include <QVariant>

#include <memory>
#include <optional>
#include <vector>

class TField;

/// Names a record so that it is found again later; empty names none. Only its dataset can read it.
using TBookmark = QByteArray;

/// bfEOF marks a record that is being appended, bfInserted one that is being inserted before another.
enum TBookmarkFlag { bfCurrent, bfBOF, bfEOF, bfInserted };

/// One row of a dataset: the current one, one being edited, or one of a page that a grid has read.
/// Values pass in the form of the field's type: QString, qint64, bool, double, Currency, TDateTime,
/// QByteArray or QUuid; an invalid variant is Null. A record may be read only while its dataset stays
/// open, but may be destroyed at any time.
class TRecordBuffer {
public:
    TRecordBuffer() = default;
    virtual ~TRecordBuffer() = default;
    Q_DISABLE_COPY_MOVE(TRecordBuffer)

    /// Fetches nothing: a value that is not fully there reads as empty.
    virtual QVariant GetField(const TField& field) const = 0;
    virtual void SetField(const TField& field, const QVariant& value) = 0;
    /// False for Null; true also for a value that has not been fetched yet.
    virtual bool GetHasData(const TField& field) const = 0;
    /// False for a value that has not been fetched yet.
    virtual bool GetFullData(const TField&) const { return true; }
    /// The stored value does not fit the field's type.
    virtual bool IsSuspicious(const TField&) const { return false; }
    /// For sources that keep any kind of value in any column: whether this one is bytes; none to go by the field.
    virtual std::optional<bool> HoldsBytes(const TField&) const { return std::nullopt; }
    /// The text of a stored value that the field's reading of it might falsify; none to let the field write it.
    virtual std::optional<QString> GetStoredText(const TField&) const { return std::nullopt; }

    virtual TBookmark GetBookmark() const = 0;
    /// A record of the same values and the same bookmark.
    virtual std::unique_ptr<TRecordBuffer> Clone() const = 0;

    TBookmarkFlag GetBookmarkFlag() const { return FBookmarkFlag; }
    void SetBookmarkFlag(TBookmarkFlag flag) { FBookmarkFlag = flag; }

private:
    TBookmarkFlag FBookmarkFlag = bfCurrent;
};

using TRecordPage = std::vector<std::unique_ptr<TRecordBuffer>>;
