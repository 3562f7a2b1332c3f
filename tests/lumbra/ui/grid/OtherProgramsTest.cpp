#include "lumbra/core/files/Encoding.h"
#include "tests/support/sqlite/TestDatabase.h"

namespace {

/// Runs from the moment it has written its first line until the test ends.
class TStartedProgram {
public:
    TStartedProgram(const QString& program, const QStringList& arguments)
    {
        FProcess.start(program, arguments);
        while (!FProcess.canReadLine() && FProcess.waitForReadyRead(120'000)) {
        }
        FirstLine = QString::fromUtf8(FProcess.readLine()).trimmed();
    }
    ~TStartedProgram()
    {
        FProcess.terminate();
        FProcess.waitForFinished();
    }

    QString FirstLine;

private:
    QProcess FProcess;
};

} // namespace

TEST(GridClipboard, AnotherProgramOnTheDisplayReadsEveryFormatByItsName)
{
    TTestDatabase db("create table t(s text, b blob); insert into t values ('é', x'0a')");
    const TStartedProgram server("Xvfb", {"-displayfd", "1", "-nolisten", "tcp", "-noreset"});
    const QString display = ':' + server.FirstLine;
    const TStartedProgram grid("env", {"DISPLAY=" + display, "QT_QPA_PLATFORM=xcb", GRID_WINDOW, db.Path(), "t"});
    ASSERT_EQ(grid.FirstLine, "ready");

    const auto csv = [](const QString& text) { return "\xFF\xFE" + TEncoding::UTF16LE().GetBytes(text); };
    const std::pair<const char*, QByteArray> formats[] = {
        {"UTF8_STRING", "s\tb\r\né\t[BLOB_DATA]\r\n"},
        {"text/plain", "s\tb\r\né\t[BLOB_DATA]\r\n"},
        {"CSV", csv("s,b\r\né,(BLOB)\r\n")},
        {"CSV BINARY", csv("s,b\r\né,x'0A'\r\n")},
        {"CSV BINARY QUOTED", csv("\"s\",\"b\"\r\n\"é\",x'0A'\r\n")},
        {"ZENT_Private", QByteArray(1, 0)},
        {"JSON DATASET", R"({"columns":[{"name":"s","type":"text","size":0},{"name":"b","type":"blob","size":0}],)"
                         R"("rows":[{"s":"\u00E9","b":"Cg=="}]})"}};
    for (const auto& [name, bytes] : formats) {
        QProcess reader;
        reader.start("xclip", {"-display", display, "-selection", "clipboard", "-out", "-target", name});
        ASSERT_TRUE(reader.waitForFinished(120'000)) << name;
        EXPECT_EQ(reader.readAllStandardOutput(), bytes) << name;
    }
}
