#include "tests/lumbra/shell/ShellFixture.h"

#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/tools/SchemaReport.h"

namespace {

using SchemaReport = TShellFixture;

TEST_F(SchemaReport, OutlinesTablesAndViewsToTheLastBlank)
{
    Start();
    Main->Opener().OpenDatabaseFile(":memory:");
    RunSQL(R"(create table t(a int constraint nn not null on conflict fail default 'x', b text unique collate nocase,
                  constraint pk primary key(a, b), foreign key(a) references p(id) on delete cascade,
                  unique(b, a), constraint c check(b <> ''));
              create unique index i on t(a, b collate rtrim);
              create view v as select a from t)");

    const QString separator(60, u'-');
    QStringList lines = BuildSchemaReport(*Main->GetCurrentMetadata()).split("\r\n");
    lines.erase(lines.cbegin() + lines.indexOf("Table [sqlite_master]"), lines.cbegin() + lines.indexOf("Table [t]"));
    EXPECT_EQ(lines.join(u'\n').toStdString(), QStringList({"Database: [memory]",
                                                            "    Connection: read-write",
                                                            "    File name: ",
                                                            "    File size: 0 bytes",
                                                            "    Page size: 4096",
                                                            "    Encoding: UTF-8",
                                                            "    Auto vacuum: 0",
                                                            "    Tables: 2",
                                                            "    Views: 1",
                                                            "    Virtual Tables: 0",
                                                            separator,
                                                            "Table [t]",
                                                            "    Fields: 2",
                                                            "        [a]: int",
                                                            "            [nn]: NOT NULL ON CONFLICT FAIL",
                                                            "            DEFAULT '''x'''",
                                                            "        [b]: text",
                                                            "            UNIQUE",
                                                            "            COLLATE 'nocase'",
                                                            "    Indexes: 1",
                                                            "        [i] UNIQUE",
                                                            "            [a] ",
                                                            "            [b]  COLLATE rtrim",
                                                            "    Triggers: 0",
                                                            "    Table constraints: ",
                                                            "        Primary Key: pk",
                                                            "            Fields: [a];[b]",
                                                            "            On Conflict: ",
                                                            "        Foreign Keys: 1",
                                                            "          ([a]) REFERENCES [p]([id]) ON DELETE CASCADE",
                                                            "        Unique constraints: 1",
                                                            "             Fields: [b];[a]",
                                                            "        Check constraints: 1",
                                                            "            [c] Expression: '[b] <> '''''",
                                                            "Table [t] end",
                                                            separator,
                                                            "View  [v]",
                                                            "    Fields: 1",
                                                            "        [a]: INT",
                                                            "    Triggers: 0",
                                                            "View  [v] end",
                                                            separator,
                                                            ""})
                                                   .join(u'\n')
                                                   .toStdString());
}

} // namespace
