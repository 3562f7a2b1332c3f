#include "platform/system/Packages.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "platform/system/Processes.h"
#include "tests/erp/services/watchpost/ScratchSystem.h"

#include <QDir>

#include <sys/stat.h>

using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

TCommandResult Pack(const QString& service, const QString& folder, const QString& key)
{
    const qsizetype index = QString(SERVICES).split(' ').indexOf(service);
    const QString configuration = QString(SERVICE_BUILD_FOLDERS).split(':').value(index) + "/CPack.cmake";
    // The linked libraries are looked up among the packages of this machine.
    return TCommand{
        CPACK, {"--config", configuration, "-B", folder}, {{"TORVALE_PUBLISHER_KEY", key}, {"DPKG_ROOT", ""}}, 5min}
        .Run();
}

void ExpectSystemdAcceptsUnits(const TScratchSystem& system)
{
    const TTempFolder copies;
    const QFileInfoList units = QDir(system.Path("usr/lib/systemd/system")).entryInfoList(QDir::Files);
    ASSERT_FALSE(units.isEmpty());
    for (const QFileInfo& unit : units) {
        // It also checks that the program is there.
        const QByteArray text =
            ReadFileBytes(unit.filePath()).replace("ExecStart=", "ExecStart=" + system.Path().toUtf8());
        const TCommandResult result =
            TCommand{"systemd-analyze", {"verify", copies.Write(unit.fileName(), text)}}.Run();
        EXPECT_EQ(result.ExitCode, 0) << unit.fileName();
        EXPECT_EQ(result.Errors.split('\n').filter("torvale"), QStringList());
    }
}

class ServicePackage : public testing::TestWithParam<QString> {};

TEST_P(ServicePackage, InstallsAProgramItsUnitAndTheSharedFolder)
{
    const QString& service = GetParam();
    const bool watchdog = service == "watchpost";
    const TScratchSystem system;
    const TCommandResult packing = Pack(service, system.Path("debs"), system.PublicKey());
    ASSERT_EQ(packing.ExitCode, 0) << packing.Errors;
    EXPECT_TRUE(QFile::exists(system.Path("debs/_CPack_Packages/" + service))) << "It has no work folder of its own";
    const QFileInfo package = QDir(system.Path("debs")).entryInfoList({"*.deb"}).value(0);
    system.Dpkg({"--install", package.filePath()});

    const QString version = InstalledVersion("torvale-" + service).value_or("none");
    EXPECT_EQ(package.fileName(), Format("%s_linux_v%s.deb", service, version));
    EXPECT_THAT(system.Read("var/lib/dpkg/status").toStdString(),
                AllOf(HasSubstr("libqt6sql6-sqlite"), HasSubstr("libqt6core6")));
    struct stat home = {};
    ASSERT_EQ(stat(system.Path("var/lib/torvale").toUtf8(), &home), 0);
    EXPECT_EQ(home.st_mode & 07777, 02770u);

    const QString unit = Format("torvale%s.service", service);
    const QFileInfo startAtBoot(system.Path("etc/systemd/system/multi-user.target.wants/" + unit));
    EXPECT_EQ(startAtBoot.isSymLink(), watchdog);
    EXPECT_EQ(system.Read("usr/lib/systemd/system/" + unit).contains("Restart="), watchdog);
    EXPECT_TRUE(system.Read("usr/lib/systemd/system/" + unit).contains(version.toUtf8()));
    for (const char* file : {"usr/share/torvale/publisher.pem", "usr/share/polkit-1/rules.d/50-torvale.rules",
                             "usr/lib/systemd/system/torvaleupdate@.service"})
        EXPECT_EQ(QFile::exists(system.Path(file)), watchdog) << file;
    const bool hasWindow = service == "vendora" || service == "tallyrun";
    EXPECT_EQ(QFileInfo(system.Path("usr/bin/" + service)).isExecutable(), hasWindow);
    ExpectSystemdAcceptsUnits(system);

    system.Dpkg({"--purge", "torvale-" + service});
    EXPECT_FALSE(QFileInfo(startAtBoot.filePath()).isSymLink());
    EXPECT_TRUE(QFile::exists(system.Path("var/lib/torvale/torvale.ini")));
}

INSTANTIATE_TEST_SUITE_P(All, ServicePackage, testing::ValuesIn(QString(SERVICES).split(' ')),
                         [](const auto& test) { return test.param.toStdString(); });

TEST(WatchpostPackage, IsNeverMadeWithThePrivateKey)
{
    const TScratchSystem system;
    const TCommandResult packing = Pack("watchpost", system.Path("debs"), system.Path("private.pem"));
    EXPECT_NE(packing.ExitCode, 0);
    EXPECT_THAT(packing.Errors.toStdString(), HasSubstr("PUBLISHER_KEY"));
}

TEST(PolkitRule, LetsTheGroupControlOurUnitsAndNothingElse)
{
    // The rule is JavaScript; this plays the part of polkit.
    const QString polkit = R"(
        const [file, group, verb, unit, id] = process.argv.slice(1);
        const polkit = {Result: {YES: "yes"}, addRule: rule => console.log(
            rule({id, lookup: key => ({verb, unit})[key]}, {isInGroup: name => name === group}) ?? "no")};
        eval(require("fs").readFileSync(file, "utf8"));)";
    const QString manage = " org.freedesktop.systemd1.manage-units";
    const std::pair<QString, const char*> cases[] = {
        {"torvale start torvalewatchpost.service" + manage, "yes"},
        {"torvale start torvaleupdate@vaultkeep.service" + manage, "yes"},
        {"torvale restart tomcat10.service" + manage, "yes"},
        {"users stop torvalewatchpost.service" + manage, "no"},
        {"torvale stop ssh.service" + manage, "no"},
        {"torvale start x@torvalea.service" + manage, "no"},
        {"torvale set-property torvalewatchpost.service" + manage, "no"},
        {"torvale start torvalewatchpost.service org.freedesktop.systemd1.manage-unit-files", "no"},
    };
    for (const auto& [request, answer] : cases)
        EXPECT_EQ((TCommand{"node", QStringList{"-e", polkit, POLKIT_RULE} + request.split(' ')}.RunChecked()), answer)
            << request;
}

} // namespace
