#include "lumbra/ui/settings/FileAssociations.h"
#include "lumbra/ui/settings/DesktopFileTypes.h"
#include "platform/system/Processes.h"
#include "tests/support/Testing.h"

#include <QFile>

namespace {

/// A user of its own, in which another program opens SQLite files. GIO says what a file manager would do.
class FileAssociations : public testing::Test {
protected:
    FileAssociations()
    {
        qputenv("XDG_DATA_HOME", Home.Path("data").toUtf8());
        qputenv("XDG_CONFIG_HOME", Home.Path("config").toUtf8());
        qunsetenv("XDG_CURRENT_DESKTOP");
        qunsetenv("KDE_SESSION_VERSION");
        Home.Write("data/applications/other.desktop", "[Desktop Entry]\nType=Application\nName=Other\nExec=true %f\n");
        Home.Write("config/mimeapps.list", "[Default Applications]\napplication/vnd.sqlite3=other.desktop\n");
    }
    ~FileAssociations() override
    {
        qunsetenv("XDG_DATA_HOME");
        qunsetenv("XDG_CONFIG_HOME");
    }

    QString TypeOf(const QString& name) const
    {
        const QString file = Home.Write(name, QByteArray("SQLite format 3").leftJustified(1024, '\0'));
        const QString info = TCommand{"gio", {"info", "-a", "standard::content-type", file}}.RunChecked();
        return info.section("standard::content-type: ", 1).trimmed();
    }

    QString ProgramFor(const QString& name) const
    {
        return TCommand{"gio", {"mime", TypeOf(name)}}.RunChecked().section(u'\n', 0, 0).section(": ", -1);
    }

    static QStringList Describe(const TFileAssociationList& list)
    {
        QStringList items;
        for (const TFileAssociation* item : list)
            items << item->GetExtension() + (item->GetSelected() ? " ours" : "");
        return items;
    }

    const TTempFolder Home;
};

TEST_F(FileAssociations, FilesGoToThisProgramAndBackToTheFormerOne)
{
    TFileAssociationList list;
    ASSERT_EQ(Describe(list), (QStringList{".db", ".db3", ".sqlite"}));
    ASSERT_EQ(ProgramFor("a.db"), "other.desktop");

    list[0]->SetSelected(true);
    list.Add(std::make_unique<TFileAssociation>())->SetExtension("My.Ext");
    list.Apply();
    EXPECT_EQ(Describe(list), (QStringList{".db ours", ".db3", ".myext ours", ".sqlite"}));
    for (const char* name : {"a.db", "A.DB", "a.myext"})
        EXPECT_EQ(ProgramFor(name), "lumbra-sqlitedb.desktop") << name;
    EXPECT_EQ(ProgramFor("a.db3"), "other.desktop");

    list[0]->SetSelected(false);
    list.Apply();
    EXPECT_EQ(Describe(list), (QStringList{".db", ".db3", ".myext ours", ".sqlite"}));
    EXPECT_EQ(ProgramFor("a.db"), "other.desktop");
}

TEST_F(FileAssociations, ExtensionThatTheUserGaveAwayIsNotTakenBack)
{
    TFileAssociationList list;
    list[0]->SetSelected(true);
    list.Apply();
    TCommand{"gio", {"mime", TypeOf("a.db"), "other.desktop"}}.RunChecked();

    list.Apply();
    EXPECT_FALSE(list[0]->GetSelected());
    EXPECT_EQ(ProgramFor("a.db"), "other.desktop");
}

TEST_F(FileAssociations, ProgramWithAnAwkwardPathIsStartedWithTheFile)
{
    const QString program = Home.Write(R"(my "$tools" \ here/lumbra)", "#!/bin/sh\nprintf %s \"$1\" > \"$1.opened\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    RegisterFileExtension(".db", program);
    EXPECT_EQ(GetAssociatedExtensions(program), QStringList{".db"});
    EXPECT_EQ(GetAssociatedExtensions("/another/copy"), QStringList());

    const QString desktopFile = Home.Path("data/applications/lumbra-sqlitedb.desktop");
    TCommand{"desktop-file-validate", {desktopFile}}.RunChecked();
    TCommand{"gio", {"launch", desktopFile, Home.Write("a b.db", "")}}.RunChecked();
    EXPECT_TRUE(WaitUntil([&] { return QFile::exists(Home.Path("a b.db.opened")); }));
}

TEST_F(FileAssociations, ExtensionCannotBecomeAPathOrMarkup)
{
    for (const QString extension : {"/etc/x", "a\"/><b", "*"})
        EXPECT_RAISES(RegisterFileExtension(extension, "/bin/true"), Exception, "Invalid file extension: " + extension);
}

} // namespace
