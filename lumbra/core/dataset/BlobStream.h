#pragma once

#include "lumbra/core/dataset/DataSet.h"

#include <QBuffer>

/// The value of a blob field, or the UTF-16 text of a memo field, as a stream in memory; see
/// TDLDataSet::CreateBlobStream. What was written goes into the record when the stream is destroyed.
/// A failure then reaches the program's exception handler, and the value stays as it was.
class TDLBlobStream : public QBuffer {
    Q_OBJECT
public:
    TDLBlobStream(TField& field, TBlobStreamMode mode);
    ~TDLBlobStream() override;

    /// Cuts the value at the current position.
    void Truncate();

protected:
    qint64 writeData(const char* data, qint64 size) override;

private:
    void WriteBack();

    QPointer<TField> FField;
    quint64 FEditNumber = 0;
    bool FModified = false;
};
