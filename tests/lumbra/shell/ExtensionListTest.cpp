#include "tests/lumbra/shell/ShellFixture.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/shell/databases/Extensions.h"
#include "lumbra/shell/tools/extensions/DetailDriver.h"
#include "lumbra/shell/tools/extensions/ExtensionOptions.h"
#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"

#include <QLineEdit>

namespace {

class ExtensionList : public TShellFixture {
protected:
    ExtensionList()
    {
        Start();
        Open(MakeFile("a.db"));
        ListTab = std::make_unique<TLumbraExtensionsViewModel>();
        PropertyBinding().Add(Main.get(), "CurrentMetadata", ListTab.get(), "Metadata");
    }

    static QStringList Rows(TDataSet* dataSet, const QStringList& fields)
    {
        ProcessEvents();
        QStringList rows;
        for (dataSet->First(); !dataSet->Eof(); dataSet->Next()) {
            QStringList values;
            for (const QString& field : fields)
                values.append(dataSet->FieldByName(field).GetAsString());
            rows.append(values.join(u'|'));
        }
        return rows;
    }

    std::unique_ptr<TLumbraExtensionsViewModel> ListTab;
};

TEST_F(ExtensionList, ALoadedExtensionIsRecordedAndGoesOnWorking)
{
    {
        TDialogDriver user({[](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(SampleExtensionPath());
            PressButton(dialog, "OK");
        }});
        Execute("acLoadExtension");
    }
    EXPECT_EQ(Rows(ListTab->GetExtensionsDataSet(), {"EntryPoint", "Auto", "Loaded"}),
              QStringList{"sqlite3_extension_init|False|True"});
    EXPECT_EQ(Rows(ListTab->GetFunctionsDataSet(), {"Name", "InstallFunction", "Args", "Encoding"}),
              QStringList{"answer|sqlite3_create_function|0|UTF-8"});

    ListTab->AutoExtensionsChanged(nullptr);
    ProcessEvents();
    EXPECT_EQ(Database().GetStringValue("select answer()"), "42");

    Execute("acFileClose");
    EXPECT_EQ(ListTab->GetCurrentExtension(), nullptr);
    EXPECT_TRUE(ListTab->GetFunctionsDataSet()->IsEmpty());
}

TEST_F(ExtensionList, AnAutomaticExtensionThatTheConnectionHasIsListedOnce)
{
    Main->Extensions().LoadExtension({SampleExtensionPath(), "sample_init"}, TExtensionScope::Auto);

    EXPECT_EQ(Rows(ListTab->GetExtensionsDataSet(), {"EntryPoint", "Auto", "Loaded"}),
              QStringList{"sample_init|True|True"});
    EXPECT_EQ(Rows(ListTab->GetFunctionsDataSet(), {"Name"}), QStringList{"answer"});
}

TEST_F(ExtensionList, AnExtensionThatFailsDoesNotBecomeAutomatic)
{
    Main->Extensions().LoadExtension({SampleExtensionPath(), "sample_init"}, TExtensionScope::Auto);

    for (const char* entryPoint : {"choosy_init", "crashing_init"})
        EXPECT_THROW(Main->Extensions().LoadExtension({SampleExtensionPath(), entryPoint}, TExtensionScope::Auto),
                     ESQLiteException);

    EXPECT_TRUE(Database().GetConnected());
    EXPECT_EQ(Rows(ListTab->GetExtensionsDataSet(), {"EntryPoint"}), QStringList{"sample_init"});
    Open(MakeFile("b.db"));
    EXPECT_EQ(Database().GetStringValue("select answer()"), "42");
}

TEST_F(ExtensionList, AnExtensionThatCannotBeRecordedHidesNoOther)
{
    const THandledFailures failures;
    RunSQL("create table wanted(a)");
    for (const char* entryPoint : {"choosy_init", "sample_init"})
        Main->Extensions().LoadExtension({SampleExtensionPath(), entryPoint}, TExtensionScope::CurrentDatabase);

    EXPECT_EQ(Rows(ListTab->GetExtensionsDataSet(), {"EntryPoint"}), QStringList({"choosy_init", "sample_init"}));
    EXPECT_EQ(failures.Messages().size(), 1);
}

TEST_F(ExtensionList, WhatIsNoExtensionRegistersNothing)
{
    auto& driver = *CheckedCast<TSQLite3DriverHackExtensionDetail>(SQLite3Drivers().SQLite3Driver());
    for (const QString& file : {QString("libm.so.6"), Folder.Write("text.so", "no library")}) {
        TSQLiteExtensionInfo info(file, "sqlite3_extension_init");
        driver.UpdateExtensionInfo(info);
        EXPECT_EQ(info.Functions.Count() + info.Collations.Count(), 0) << file;

        TExtensionOptions options;
        options.SetEntryPoint("former");
        options.SetFileName(file);
        EXPECT_EQ(options.GetEntryPoint(), "");
    }
    EXPECT_EQ(UsualEntryPoints("/x/libFoo-bar2.so.1").back(), "sqlite3_foobar_init");
}

} // namespace
