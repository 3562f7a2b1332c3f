// Rows of ten columns on their way out as CSV, and on their way in from JSON and from TSV.

#include "bench/support/Comparison.h"
#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/formats/ExportToJSON.h"
#include "lumbra/formats/ExportToText.h"
#include "lumbra/formats/ImportedRows.h"
#include "tests/lumbra/sqlite/Fixtures.h"

#include <QCoreApplication>

#include <charconv>

namespace {

const QString Columns = "(id integer primary key, name text, city varchar(30), note text, quantity int, price float,"
                        " total money, created datetime, active boolean, parent int);";

QString FilledTable(const QString& name, qint64 rows)
{
    return "create table " + name + Columns + Numbers(int(rows)) + "insert into " + name +
           " select i, 'Name ' || i, 'City, ' || (i % 500), hex(randomblob(16)), i % 100, i % 997 / 10.0, i / 100.0,"
           " datetime(1600000000 + i, 'unixepoch'), i % 2, i / 10 from n;";
}

template <class Number, class... Style>
void AppendNumber(QByteArray& csv, Number number, Style... style)
{
    char digits[32];
    csv.append(digits, std::to_chars(digits, std::end(digits), number, style...).ptr - digits);
}

void AppendColumn(QByteArray& csv, const TSQLite3Driver& driver, sqlite3_stmt* row, int column)
{
    switch (driver.sqlite3_column_type(row, column)) {
    case SQLITE_INTEGER: return AppendNumber(csv, driver.sqlite3_column_int64(row, column));
    case SQLITE_FLOAT: return AppendNumber(csv, driver.sqlite3_column_double(row, column), std::chars_format::fixed);
    default: {
        const auto* text = reinterpret_cast<const char*>(driver.sqlite3_column_text(row, column));
        if (std::strpbrk(text, ",\"\r\n"))
            csv.append('"').append(QByteArray(text).replace('"', "\"\"")).append('"');
        else
            csv.append(text, driver.sqlite3_column_bytes(row, column));
    }
    }
}

QByteArray WriteBareCSV(const QString& fileName)
{
    const TSQLite3Driver& driver = *SystemDriver();
    const TRawConnection connection(driver, {fileName, SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX});
    sqlite3_stmt* row = nullptr;
    driver.sqlite3_prepare_v2(connection.Handle(), "select * from large", -1, &row, nullptr);
    QByteArray csv = "id,name,city,note,quantity,price,total,created,active,parent\r\n";
    const int count = driver.sqlite3_column_count(row);
    while (driver.sqlite3_step(row) == SQLITE_ROW) {
        for (int column = 0; column < count; ++column) {
            AppendColumn(csv, driver, row, column);
            csv.append(column + 1 < count ? "," : "\r\n");
        }
    }
    driver.sqlite3_finalize(row);
    return csv;
}

template <class Exporter>
QByteArray Exported(TDataSet& rows)
{
    Exporter exporter;
    exporter.DataSet = &rows;
    QByteArray bytes;
    exporter.Export(bytes);
    return bytes;
}

void CompareWriting(TTestDatabase& db)
{
    TOpenTable table(db, "large");
    Assert(Exported<TCSVExporter>(table) == WriteBareCSV(db.Path()), "The two sides write different texts");
    Compare({"formats: write CSV", [&] { KeepResult(Exported<TCSVExporter>(table)); },
             [&] { KeepResult(WriteBareCSV(db.Path())); }});
}

void PostRows(TDLTable& target, const QList<QVariantList>& rows)
{
    const QList<TField*> fields = ExportedFields(target);
    const TControlsDisabled disabled(target);
    target.SetRefreshAfterInsert(false);
    target.RunInSavepoint([&] {
        for (const QVariantList& row : rows) {
            target.Insert();
            for (int column = 0; column < row.size(); ++column)
                fields[column]->SetAsVariant(row[column]);
            target.Post();
        }
    });
    target.SetRefreshAfterInsert(true);
}

void ComparePasting(TTestDatabase& db)
{
    TOpenTable source(db, "small");
    TOpenTable target(db, "target");
    QStringList names;
    for (const TField* field : ExportedFields(source))
        names.append(field->GetFieldName());
    QList<QVariantList> rows;
    for (; !source.Eof(); source.Next())
        rows.append(source.GetFieldValues(names.join(u';')));

    const QByteArray json = Exported<TJSONExporter>(source);
    const QByteArray tsv = Exported<TTSVExporter>(source);
    const auto post = [&] { PostRows(target, rows); };
    const auto empty = [&] { target.EmptyTable(); };
    Compare({"formats: paste JSON against posting", [&] { TImportedRows(json).InsertInto(target, names, names); }, post,
             empty});
    Compare({"formats: paste TSV against posting",
             [&] { TImportedRows(tsv, TEncoding::UTF8(), u'\t', target).InsertInto(target, names, names); }, post,
             empty});
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    InstallDateTimeFields();
    TTestDatabase db(FilledTable("large", ScaledSize(1'000'000)) + FilledTable("small", ScaledSize(100'000)) +
                     "create table target" + Columns);
    CompareWriting(db);
    ComparePasting(db);
}
