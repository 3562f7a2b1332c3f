#include "platform/system/Packages.h"
#include "platform/system/Processes.h"
#include "tests/support/Testing.h"

#include <QDir>

using namespace std::chrono_literals;

namespace {

TEST(LumbraPackage, HoldsAllThatTheProgramLooksForAndNeedsNoKey)
{
    const TTempFolder folder;
    TCommand{CPACK, {"--config", LUMBRA_PACKAGE, "-B", folder.Path()}, {{"TORVALE_PUBLISHER_KEY", ""}}, 5min}
        .RunChecked();
    const QString package = QDir(folder.Path()).entryInfoList({"*.deb"}).value(0).filePath();
    TCommand{"dpkg-deb", {"--extract", package, folder.Path("root")}}.RunChecked();

    EXPECT_EQ(ReadPackageInfo(package).Name, "lumbra");
    EXPECT_TRUE((TCommand{"dpkg-deb", {"--field", package, "Depends"}}.RunChecked().contains("libsqlite3-0")));
    const QDir program = QFileInfo(QFileInfo(folder.Path("root/usr/bin/lumbra")).canonicalFilePath()).dir();
    for (const char* file : {"lumbra", "lumbra.ini", "Lumbra.html", "Data/dbdemos.db3"})
        EXPECT_TRUE(program.exists(file)) << file;
    EXPECT_FALSE(program.exists("publisher.pem"));
    EXPECT_TRUE(folder.Read("root/usr/share/icons/hicolor/scalable/apps/lumbra.svg").contains("<svg"));
    TCommand{"desktop-file-validate", {folder.Path("root/usr/share/applications/lumbra.desktop")}}.RunChecked();
}

} // namespace
