#include "platform/rtl/IniFile.h"
#include "platform/rtl/Secrets.h"
#include "tests/support/Testing.h"

#include <QBuffer>
#include <QFile>

#include <future>

TEST(Streams, RaiseInsteadOfReadingOrWritingLess)
{
    QBuffer buffer;
    buffer.setData("abc");
    buffer.open(QIODevice::ReadOnly);
    EXPECT_EQ(ReadBuffer(buffer, 2), "ab");
    EXPECT_RAISES(ReadBuffer(buffer, qint64(1) << 50), EStreamError, "Cannot read the stream: the data ends too early");

    QFile full("/dev/full");
    OpenFile(full, QIODevice::WriteOnly | QIODevice::Unbuffered);
    EXPECT_RAISES(WriteBuffer(full, "x"), EStreamError, "Cannot write file \"/dev/full\": No space left on device");
}

TEST(IniFile, ReadsValuesAsTheyStandAndKeepsTheRestWhenWriting)
{
    const TTempFolder folder;
    TIniFile ini(folder.Write("a.ini", "\xEF\xBB\xBF[Log]\r\n;Path=no\r\nEnabled = TRUE\r\nPath=a,b\\n=c\r\n\r\n"
                                       "[Other]\r\nEnabled=0\r\nOdd=maybe"));
    EXPECT_TRUE(ini.ReadBool("log", "enabled", false));
    EXPECT_FALSE(ini.ReadBool("Other", "Enabled", true));
    EXPECT_TRUE(ini.ReadBool("Other", "Odd", true));
    EXPECT_EQ(ini.ReadString("Log", "Path"), "a,b\\n=c");

    ini.WriteString("Log", "Path", "p");
    ini.WriteString("Log", "Days", "7");
    ini.WriteString("New", "Key", "v");
    EXPECT_THROW(ini.WriteString("New", "Key", "v\n[Log]"), EConvertError);
    ini.UpdateFile();
    EXPECT_EQ(folder.Read("a.ini"),
              "[Log]\n;Path=no\nEnabled = TRUE\nPath=p\nDays=7\n\n[Other]\nEnabled=0\nOdd=maybe\n[New]\nKey=v\n");
}

TEST(Secrets, ComeBackOnlyUnalteredAndUnderTheirOwnKey)
{
    const TTempFolder folder;
    const TSecretProtector protector(folder.Path("keys/user.key"));
    for (const QString secret : {"", "pässword"})
        EXPECT_EQ(protector.Unprotect(protector.Protect(secret)), secret);
    EXPECT_FALSE(QFile::permissions(folder.Path("keys/user.key")) & (QFile::ReadGroup | QFile::ReadOther));

    QString stored = protector.Protect("password");
    EXPECT_NE(stored, protector.Protect("password"));
    const TSecretProtector other(folder.Path("other.key"));
    EXPECT_THROW(protector.Unprotect(other.Protect("password")), ESecretError);
    stored[28] = stored[28] == u'A' ? u'B' : u'A';
    EXPECT_THROW(protector.Unprotect(stored), ESecretError);
}

TEST(Secrets, ShareOneKeyWhenManyCreateItTogether)
{
    const TTempFolder folder;
    const TSecretProtector protector(folder.Path("key"));
    std::vector<std::future<QString>> texts;
    for (int i = 0; i < 16; ++i)
        texts.push_back(std::async(std::launch::async, [&] { return protector.Protect("secret"); }));
    for (auto& text : texts)
        EXPECT_EQ(protector.Unprotect(text.get()), "secret");
    EXPECT_EQ(QDir(folder.Path()).entryList(QDir::Files), QStringList{"key"});
}
