#include "lumbra/formats/DataSetExporter.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QBuffer>
#include <QSaveFile>

TDataSetRows TBaseDataSetExporter::ChooseRows()
{
    if (FieldNames.isEmpty())
        for (const TField* field : ExportedFields(*DataSet))
            FieldNames.append(field->GetFieldName());
    QList<TField*> fields;
    for (const QString& name : std::as_const(FieldNames))
        fields.append(&DataSet->FieldByName(name));
    return {*DataSet, fields, [this](const TRecordVisitor& visit) { Walk(visit); }};
}

void TBaseDataSetExporter::Walk(const TRecordVisitor& visit) const
{
    if (!RecordNumbers.isEmpty()) {
        for (const qint64 number : RecordNumbers) {
            DataSet->SetRecNo(number);
            if (DataSet->GetRecordIndex() + 1 != number || DataSet->IsEmpty())
                throw EDatabaseError(Localize("Record not found"));
            visit(*DataSet->GetActiveRecord());
        }
    } else if (!Bookmarks.isEmpty()) {
        for (const TBookmark& bookmark : Bookmarks) {
            DataSet->GotoBookmark(bookmark);
            visit(*DataSet->GetActiveRecord());
        }
    } else {
        ForEachRecord(*DataSet, visit);
    }
}

void TDataSetExporter::Export(const QString& fileName)
{
    if (!DataSet)
        return;
    QSaveFile file(fileName);
    OpenFile(file, QIODevice::WriteOnly);
    Export(file);
    CommitFile(file);
}

void TDataSetExporter::Export(QByteArray& bytes)
{
    bytes.clear();
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    Export(buffer);
    bytes = buffer.data();
}

void TDataSetExporter::Export(QIODevice& stream)
{
    if (!DataSet)
        return;
    DataSet->CheckBrowseMode();
    const TControlsDisabled disabled(*DataSet);
    Export(ChooseRows(), stream);
}

void TDataSetExporter::Export(const IRowSource& rows, QIODevice& stream)
{
    constexpr int RowsPerProgress = 67;
    FColumns = rows.GetColumns();
    BeginExport(stream);
    try {
        WriteHeader(stream);
        qint64 count = 0;
        rows.ForEachRow([&](TExportRow row) {
            WriteRecord(stream, row, count);
            if (++count % RowsPerProgress == 0)
                OnProgress(this, count);
        });
        OnProgress(this, count);
    } catch (const EStreamError&) {
        throw; // the stream takes no end either
    } catch (...) {
        Guard([&] { EndExport(stream); });
        throw;
    }
    EndExport(stream);
}
