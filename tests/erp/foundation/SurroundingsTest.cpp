#include "erp/foundation/Geral.h"
#include "erp/foundation/Paths.h"
#include "erp/foundation/Sistema.h"
#include "tests/support/data/PeopleDataSet.h"
#include "tests/support/erp/TestHome.h"

#include <QDir>
#include <QRegularExpression>

#include <thread>

using testing::ElementsAre;

namespace {

TEST(Settings, SecretsAreProtectedAndTheirFilesClosedToOthers)
{
    const TTempFolder folder;
    folder.Write("torvale.ini", "[firebird]\nAlternativePassword=typed, by \\hand\n");
    TSettings::Load(folder.Path()).StoreSecret(Setting::FirebirdAdminPassword, "sesame");

    const TSettings settings = TSettings::Load(folder.Path());
    EXPECT_EQ(settings.Require(Setting::FirebirdAdminPassword), "sesame");
    EXPECT_EQ(settings.Get(Setting::FirebirdAlternativePassword), "typed, by \\hand");
    EXPECT_FALSE(folder.Read("torvale.ini").contains("sesame"));
    for (const char* name : {"torvale.ini", "torvale.key"}) {
        const QFile::Permissions permissions = QFile::permissions(folder.Path(name));
        EXPECT_EQ(permissions & (QFile::ReadGroup | QFile::ReadOther | QFile::WriteOther), QFile::ReadGroup) << name;
    }
    EXPECT_RAISES(settings.Require(Setting::WebServiceToken), ESettingError,
                  "The setting Token of section [WebService] is missing in " + folder.Path("torvale.ini"));
}

TEST(Sistema, OnlyALastFolderNamedAfterTheProgramIsLeftOut)
{
    const TSistema& sistema = TSistema::GetInstance();
    const std::pair<const char*, const char*> cases[] = {{"/erp/Tests_Erp_Foundation", "/erp/"},
                                                         {R"(/erp\programs/)", "/erp/programs/"},
                                                         {"/tests_erp_foundation/data", "/tests_erp_foundation/data/"},
                                                         {"/my_tests_erp_foundation", "/my_tests_erp_foundation/"}};
    for (const auto& [home, common] : cases) {
        qputenv("TORVALE_HOME", home);
        EXPECT_EQ(sistema.GetPathGeral(), common);
    }
    qunsetenv("TORVALE_HOME");
    EXPECT_TRUE(QFile::exists(sistema.GetPathSistema() + sistema.GetPathNomeSistema()));
}

TEST(Sistema, MarkersAreSeenAtOnceInThePublicFolder)
{
    const TTestHome home;
    const TSistema& sistema = TSistema::GetInstance();
    EXPECT_FALSE(sistema.GetSetorDesenvolvimento());
    home.Write("public/Desenv.TVL", "");
    EXPECT_TRUE(sistema.GetSetorDesenvolvimento());

    home.Set(Setting::PublicFolder, home.Path("shared"));
    home.Write("shared/acessoteste.dsm", "");
    EXPECT_FALSE(sistema.GetSetorDesenvolvimento());
    EXPECT_TRUE(sistema.GetVerificaSetorTeste("1"));
    EXPECT_FALSE(sistema.GetVerificaSetorTeste("2"));
}

TEST(Sistema, KnowsWhetherADatabaseIsOnThisMachine)
{
    const TTempFolder folder;
    const QString file = folder.Write("A.FDB", "");
    const std::pair<QString, bool> cases[] = {{file, true},
                                              {"LOCALHOST:" + file, true},
                                              {"LOCALHOST/3051:" + file, true},
                                              {"LOCALHOST/4050:" + file, false},
                                              {"LOCALHOST/3050:" + file + "x", false},
                                              {"localhost/3050:" + file, false},
                                              {"server:" + file, false}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(TSistema::GetInstance().IsServidorBanco(text), expected) << text;
}

TEST(Sistema, OnlyAnInstalledBackupToolIsReplaced)
{
    const TTempFolder folder;
    qputenv("TORVALE_HOME", folder.Path("tests_erp_foundation").toUtf8());
    const QString newCopy = folder.Write("tests_erp_foundation/TorvaleBackup", "new");
    TSistema::GetInstance().AtualizaTorvaleBackup();
    EXPECT_FALSE(QFile::exists(newCopy) || QFile::exists(folder.Path("TorvaleBackup")));

    folder.Write("TorvaleBackup", "old");
    folder.Write("tests_erp_foundation/TorvaleBackup", "new");
    TSistema::GetInstance().AtualizaTorvaleBackup();
    EXPECT_EQ(folder.Read("TorvaleBackup"), "new");

    // When both folders are one, the new copy is the installed tool.
    qputenv("TORVALE_HOME", folder.Path().toUtf8());
    TSistema::GetInstance().AtualizaTorvaleBackup();
    EXPECT_EQ(folder.Read("TorvaleBackup"), "new");
}

TEST(Sistema, CopiesARowOverTheCurrentOneOrIntoANewOne)
{
    TPeopleDataSet source(3), target(1);
    source.Open();
    target.Open();
    source.Next();
    TSistema::GetInstance().CopyLineCDS(source, target, TSistema::TCopyLine::IntoCurrentRow);
    source.Next();
    TSistema::GetInstance().CopyLineCDS(source, target, TSistema::TCopyLine::IntoNewRow);
    EXPECT_THAT(target.People, ElementsAre(source.People[1], source.People[2]));
}

TEST(Paths, AFileIsFoundInAnotherCaseOnlyWhenThatIsUnambiguous)
{
    const TTempFolder folder;
    const QString file = folder.Write("Loja.zip", "123");
    EXPECT_EQ(FindFileIgnoringCase(folder.Path() + "\\LOJA.ZIP"), file);
    folder.Write("loja.zip", "");
    EXPECT_EQ(FindFileIgnoringCase(folder.Path("LOJA.ZIP")), std::nullopt);
    EXPECT_EQ(FindFileIgnoringCase(file), file);

    folder.Write("a.fbk", "12345");
    EXPECT_EQ(TamanhoArquivo(folder.Path("*.FBK")), 5);
    EXPECT_EQ(TamanhoArquivo(folder.Path("missing")), 0);
}

class LogTorvale : public testing::Test {
protected:
    QStringList Lines() const { return Home.Log(TEnumSistema::Vendora); }

    TTestHome Home;
    TLogTorvale Log{Home.Path(), TEnumSistema::Vendora};
};

TEST_F(LogTorvale, TheFirstLineOfARunReplacesTheFile)
{
    Home.Write("LogVendora.log", "an earlier run\r\n");
    Log.Registra("first");
    Log.Registra("Conexão");
    const QRegularExpression form(R"(\A\d\d/\d\d/\d{4} \d\d:\d\d:\d\d -> first\r\n.{19} -> Conexão\r\n\z)");
    EXPECT_TRUE(form.match(Home.Read("LogVendora.log")).hasMatch()) << Home.Read("LogVendora.log").constData();
}

TEST_F(LogTorvale, MessagesAreCutAfterAWholeCharacter)
{
    Log.Registra(QString(300, 'x'));
    Log.Registra("x" + QString("ç").repeated(200));
    EXPECT_THAT(Lines(), ElementsAre(QString(254, 'x'), "x" + QString("ç").repeated(126)));
}

TEST_F(LogTorvale, TheFileStartsAfreshOnceItIsTooLarge)
{
    Log.Registra("first");
    QFile::resize(Home.Path("LogVendora.log"), 1'024'000);
    Log.Registra("still fits");
    EXPECT_GT(Home.Read("LogVendora.log").size(), 1'024'000);
    Log.Registra("afresh");
    EXPECT_THAT(Lines(), ElementsAre("afresh"));
}

TEST_F(LogTorvale, LinesThatCouldNotBeWrittenComeWithTheNextOne)
{
    QDir().mkpath(Home.Path("LogVendora.log"));
    Log.Registra("kept");
    QDir().rmdir(Home.Path("LogVendora.log"));
    Log.Registra("next");
    EXPECT_THAT(Lines(), ElementsAre("kept", "next"));
}

TEST_F(LogTorvale, ThreadsLoseNoLines)
{
    {
        std::vector<std::jthread> threads;
        for (int count = 0; count < 4; ++count) {
            threads.emplace_back([&] {
                for (int line = 0; line < 500; ++line)
                    Log.Registra("line");
            });
        }
    }
    EXPECT_EQ(Lines().count("line"), 2000);
}

} // namespace
