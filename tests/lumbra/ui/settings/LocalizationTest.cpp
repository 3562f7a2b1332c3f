#include "lumbra/ui/settings/Localization.h"
#include "lumbra/core/Startup.h"
#include "lumbra/core/files/FileTools.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "platform/rtl/Localize.h"
#include "tests/support/Testing.h"

#include <QFile>

namespace {

class Localization : public testing::Test {
protected:
    Localization()
    {
        SaveTextToFile("Text = before any identifier\r\n"
                       "Language = German\r\n"
                       "Language = ignored\r\n"
                       "TextID = \"Open\"\r\nText = \" Öffnen = auf \"\r\n"
                       "TextID = open\r\nText = given twice\r\n"
                       "TextID = Empty\r\nText =\r\n"
                       "TextID = Quote\r\nText = \"\r\n",
                       Folder.Path("b german.lng"), TEncoding::UTF16LE());
        Folder.Write("c english.lng", "Language=English\nTextID=Close\nText=Shut\n");
        // Opens, and fails at the first read, whoever runs the test.
        QFile::link("/proc/self/mem", Folder.Path("a unreadable.lng"));
        Localizer.LoadLanguages(Folder.Path());
    }

    const TTempFolder Folder;
    TLocalizer Localizer;
};

TEST_F(Localization, TranslatesAndMarksWhatIsMissing)
{
    EXPECT_EQ(Localizer.GetLanguages()->Lines(), (QStringList{"English", "German"}));
    Localizer.SetLanguage("german");
    const std::pair<QString, QString> cases[] = {
        {"OPEN", " Öffnen = auf "}, {"Quote", "\""}, {"Close", "SHUT"}, {"Empty", "###EMPTY###"}, {"", ""}};
    for (const auto& [id, text] : cases)
        EXPECT_EQ(Localizer.Localize(id), text);
    EXPECT_EQ(Format(Localizer.Localize("%d of %s"), 1, "x"), "###1 OF x###");
}

TEST_F(Localization, LanguageWithoutAFileIsEnglish)
{
    Localizer.SetLanguage("Klingon");
    EXPECT_EQ(Localizer.Localize("Open"), "Open");
    EXPECT_EQ(Localizer.Localize("Close"), "Shut");
}

TEST_F(Localization, AnswersBehindLocalizeUntilShutdown)
{
    {
        TStartup startup;
        TLumbraSettings& settings = StartSettings(startup);
        settings.SetLanguage("");
        SetupLanguage(startup).RegisterText("English", "%d rows", "%d records");
        EXPECT_EQ(settings.GetLanguage(), "English");
        EXPECT_EQ(Localize("%d rows", 2), "2 records");
    }
    EXPECT_EQ(Localize("%d rows", 2), "2 rows");
}

TEST_F(Localization, RegisteringATextAgainRaises)
{
    EXPECT_RAISES(Localizer.RegisterText("GERMAN", "open", ""), Exception,
                  "Text already exists in dictionary: open GERMAN");
}

} // namespace
