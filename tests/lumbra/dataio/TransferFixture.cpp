#include "tests/lumbra/dataio/TransferFixture.h"

#include "platform/rtl/Streams.h"

TSourceDatabase::TSourceDatabase(const QString& script, const QString& copyOf)
{
    Get()->Close();
    WriteFileBytes(Path(), copyOf.isEmpty() ? QByteArray() : ReadFileBytes(copyOf));
    Shell(script);
    Get()->Open();
    Model.SetDatabase(Get());
    RefreshModel();
}

void TSourceDatabase::RefreshModel()
{
    RaisedMessage<ESchemaReport>([this] { Model.Refresh(); });
}

void TReport::Observe(TDataMigrationService& service)
{
    service.OnLog = [this](QObject*, const QString& line) { Lines.append(line); };
    service.OnTransferError = [this](QObject*, const QString& error) { Lines.append("error: " + error); };
    service.OnTransferComplete = [&](QObject*) { Lines.append(service.GetAborted() ? "aborted" : "complete"); };
}

TCopy::TCopy(TSourceDatabase& source, TTestDatabase& dest)
{
    SetSourceMetadata(&source.Model);
    SetDest(dest.Get());
    InitGlobalOptions();
    InitDetailOptions();
    Observe(*this);
}

TObjectOption& TCopy::Option(const QString& name)
{
    for (TObjectOption& option : GetOptions().ObjectOptions) {
        if (option.GetDest()->GetName() == name)
            return option;
    }
    FailAssertion("no option for " + name);
}

void TCopy::Untick(const QStringList& names)
{
    std::erase_if(GetOptions().ObjectOptions,
                  [&](const TObjectOption& option) { return names.contains(option.GetDest()->GetName()); });
}

TExport::TExport(TSourceDatabase& source, QIODevice& stream, const TEncoding& encoding)
{
    Assert(stream.open(QIODevice::WriteOnly));
    SetSourceMetadata(&source.Model);
    SetDest(&stream);
    InitGlobalOptions();
    InitDetailOptions();
    GetOptions().Encoding = encoding;
    GetOptions().IncludeComments = true;
    Observe(*this);
}

TImport::TImport(const QByteArray& script, TTestDatabase& dest, const TEncoding& encoding)
{
    Stream.setData(script);
    Stream.open(QIODevice::ReadOnly);
    SetSource(&Stream);
    SetDest(dest.Get());
    GetOptions().Encoding = encoding;
    Observe(*this);
}

QByteArray ExportScript(TSourceDatabase& source, const TEncoding& encoding)
{
    QBuffer stream;
    TExport(source, stream, encoding).Execute();
    return stream.data();
}

QStringList ContentOf(const TTestDatabase& database)
{
    const QStringList queries = database.Shell(R"sql(
        select format('select %Q, %s, %s from "%w"%s;', t.name, iif(wr or t.name = 'sqlite_sequence', '0', '_rowid_'),
                      (select group_concat(format('typeof("%w"), hex("%w"), quote("%w")', name, name, name))
                       from pragma_table_info(t.name)), t.name, iif(t.name = 'sqlite_sequence', ' order by name', ''))
        from pragma_table_list t
        where schema = 'main' and type in ('table', 'virtual')
              and t.name not in ('sqlite_schema', 'sqlite_stat1', 'sqlite_stat4')
        order by t.name)sql");
    return database.Shell("select type, name, tbl_name, hex(sql) from sqlite_master where name not like 'sqlite_stat%' "
                          "order by name;\n" +
                          queries.join(u'\n'));
}

testing::AssertionResult IsSameContent(const QStringList& actual, const QStringList& expected)
{
    for (qsizetype index = 0; index < std::max(actual.size(), expected.size()); ++index) {
        if (actual.value(index) != expected.value(index))
            return testing::AssertionFailure() << actual.value(index) << "\ninstead of\n" << expected.value(index);
    }
    return testing::AssertionSuccess();
}
