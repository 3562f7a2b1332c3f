#include "lumbra/core/files/CharsetDetector.h"

#include "lumbra/core/files/FileTools.h"
#include "tests/support/Testing.h"

#include <QBuffer>

namespace {

QByteArray In(const char* encoding, const QString& text)
{
    return TEncoding::FromName(encoding)->GetBytes(text);
}

QString Described(const TEncoding& encoding)
{
    return encoding.GetName() + (encoding.HasMark() ? " with mark" : "");
}

const QString Script = "SELECT name\r\nFROM planets -- größer als die Erde\r\nWHERE diameter > 13000;\r\n";
const QString Russian = "-- Выбрать все планеты, которые больше Земли, и отсортировать их по имени\n";
/// Longer than what is read at once.
const QByteArray LongAscii = QByteArray("select 1;\n").repeated(110'000);

TEST(CharsetDetector, ChoosesAnEncodingFromWhichEveryByteComesBack)
{
    const std::pair<QByteArray, QString> cases[] = {
        {"select 1;", "UTF-8"},
        {QByteArray("select '\0';", 11), "UTF-8"},
        {In("UTF-8", Script), "UTF-8"},
        {In("UTF-8", u'\uFEFF' + Script), "UTF-8 with mark"},
        {In("UTF-16LE", u'\uFEFF' + Script), "UTF-16LE with mark"},
        {In("UTF-16BE", u'\uFEFF' + Script), "UTF-16BE with mark"},
        {In("UTF-32LE", u'\uFEFF' + Script), "UTF-32LE with mark"},
        {In("UTF-16LE", Script), "UTF-16LE"},
        {In("UTF-16BE", Script), "UTF-16BE"},
        {In("windows-1252", Script), "windows-1252"},
        {"-- f\xFCr", "windows-1252"},
        {"-- \x81\x8D\x8F\x90\x9D\xFF", "windows-1252"},
        {In("windows-1252", QString("-- Il nome non è valido, è vuoto o è già in uso\n").repeated(9)), "windows-1252"},
        {In("windows-1252", "select '20°C';"), "windows-1252"},
        {In("windows-1252", "select 'a – b';"), "windows-1252"},
        {In("Shift_JIS", "-- 地球より大きい惑星をすべて選択して、名前で並べ替えます"), "Shift_JIS"},
        {LongAscii + In("windows-1251", Russian.repeated(3)), "windows-1251"},
        {In("UTF-8", Script) + LongAscii + "\xFC", "windows-1252"},
        {LongAscii.left(999'999) + In("UTF-8", "😀"), "UTF-8"},
        {In("UTF-8", Script + "€").chopped(1), "windows-1252"},
    };
    const TTempFolder folder;
    for (const auto& [bytes, expected] : cases) {
        SCOPED_TRACE(bytes.right(20).toPercentEncoding().toStdString());
        const QString file = folder.Write("script.sql", bytes);
        const TEncoding encoding = TEncodingDetectorChsdet().GetFileEncoding(file);
        EXPECT_EQ(Described(encoding), expected);
        const TLoadedText loaded = LoadTextFromFile(file, encoding);
        SaveTextToFile(loaded.Text, file, loaded.Encoding);
        EXPECT_TRUE(folder.Read("script.sql") == bytes);
    }
}

TEST(CharsetDetector, JudgesAStreamFromItsPositionAndLeavesItThere)
{
    QByteArray bytes = "\xFF\xFF" + In("UTF-8", Script);
    QBuffer stream(&bytes);
    stream.open(QIODevice::ReadOnly);
    stream.seek(2);
    EXPECT_EQ(Described(TEncodingDetectorChsdet().GetStreamEncoding(stream)), "UTF-8");
    EXPECT_EQ(stream.pos(), 2);
}

TEST(CharsetDetector, NothingIsUtf8AndPastedUtf32IsUtf16)
{
    const TEncodingDetectorChsdet detector;
    const TTempFolder folder;
    EXPECT_EQ(detector.GetBytesEncoding({}), TEncoding::UTF8());
    EXPECT_EQ(detector.GetFileEncoding(folder.Path("missing")), TEncoding::UTF8());
    EXPECT_EQ(detector.GetFileEncoding(folder.Write("empty", {})), TEncoding::UTF8());
    EXPECT_EQ(detector.GetBytesEncoding(In("UTF-32LE", Script)), TEncoding::UTF16LE());
}

} // namespace
