#include "lumbra/ui/settings/Settings.h"
#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/Startup.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "lumbra/ui/settings/SettingsStartup.h"
#include "tests/support/Testing.h"

namespace {

class Settings : public testing::Test {
protected:
    Settings()
    {
        All.AddObserver([this](QObject*, const QString& name) { Notified << name; });
    }

    QStringList Notified;
    TLumbraSettings All;
};

TEST_F(Settings, NumbersAreKeptWithinTheirLimits)
{
    const std::tuple<const char*, int, int> cases[] = {{"CheckUpdateDays", -5, 0},
                                                       {"MaxBlobSize", 10, 1000},
                                                       {"MaxBlobSize", 5'000'000, 1'000'000},
                                                       {"TabWidth", 1, 2},
                                                       {"MaxTextSize", 0, 1}};
    for (const auto& [name, written, kept] : cases) {
        SetPropValue(&All, name, written);
        EXPECT_EQ(GetPropValue(&All, name).toInt(), kept) << name;
    }
    EXPECT_EQ(Notified, (QStringList{"CheckUpdateDays", "MaxBlobSize", "MaxBlobSize"}));
}

TEST_F(Settings, ChangesInsideListsAndFontsNotifyTheirSetting)
{
    All.GetRecentDatabases()->Add("/a.db");
    All.SetValues("TreeWidth", "250");
    All.GetEditorFont()->SetSize(30);
    All.GetFileAssociations()->GetItems(0)->SetSelected(true);
    All.GetTypeMappings()->GetItems(0)->SetDeclaredType("MONEY2");
    EXPECT_EQ(Notified, (QStringList{"RecentDatabases", "Values", "EditorFont", "FileAssociations", "TypeMappings"}));
}

TEST_F(Settings, CopyingNotifiesOnceForEachDifference)
{
    TLumbraSettings edited;
    CopyObjectProperties(&edited, &All);
    EXPECT_EQ(Notified, QStringList());

    edited.GetTypeMappings()->Delete(0);
    edited.SetWordWrap(false);
    edited.GetHighlighters()->GetItems(0)->GetAttribute(0)->SetForeground(clRed);
    CopyObjectProperties(&edited, &All);
    EXPECT_EQ(Notified, (QStringList{"TypeMappings", "WordWrap", "Highlighters"}));
    EXPECT_TRUE(SameObjectProperties(&edited, &All));
}

TEST_F(Settings, ResetRestoresOptionsAndKeepsWhatIsRemembered)
{
    All.SetMaxBlobSize(StorageOptions().MaxBlobSize = 5000);
    All.SetLookAndFeel("Dark");
    All.SetTimeType(ttNumeric);
    All.GetHiddenToolbars()->Add("bar_File");
    All.GetHighlighters()->Clear();
    All.GetEditorFont()->SetStyle(fsBold);
    All.SetSQLiteLibrary("libsqlite3.so");
    All.GetRecentDatabases()->Add("/a.db");
    All.GetColumnsCache()->SetColumns("a", "t", {"x"});
    All.SetValues("SelectedTab", "2");
    Notified.clear();

    All.Reset();
    StorageOptions() = {};

    const TLumbraSettings fresh;
    EXPECT_EQ(GetChangedProperties(&All, &fresh),
              (QStringList{"StoredValues", "SQLiteLibrary", "RecentDatabases", "ColumnsCache"}));
    EXPECT_EQ(All.GetMaxBlobSize(), 100'000);
    EXPECT_THAT(Notified, testing::IsSupersetOf({"LookAndFeel", "TimeType"}));
}

TEST_F(Settings, FontReachesAFormThroughABinding)
{
    TViewForm form;
    PropertyBinding().Add(&All, "ApplicationFont", &form, "Font");
    for (const int size : {14, 8}) {
        All.GetApplicationFont()->SetSize(size);
        EXPECT_EQ(form.font().pointSize(), size);
    }
}

TEST(StartSettings, OneObjectServesAllInterfacesAndFeedsTheEditorsHighlighters)
{
    TStartup startup;
    TLumbraSettings& settings = StartSettings(startup);
    GetKeyValueSettings()->SetValues("key", "value");
    EXPECT_EQ(settings.GetValues("KEY"), "value");
    EXPECT_EQ(GetService<IPlacementSettings>()->GetPlacements(), settings.GetPlacements());

    TLumbraSettings spare;
    static_cast<TZentSynSQLSyn*>(spare.GetHighlighters()->Find("sql dark"))->GetKeyAttri()->SetForeground(clYellow);
    TZentSynSQLiteSyn inEditor;
    const TColor darkGrey = RGB(30, 30, 30);
    ApplyThemeColor(inEditor, darkGrey);
    EXPECT_EQ(inEditor.GetKeyAttri()->GetForeground(), clAqua);

    GetUISettings()->SetHighlighters(spare.GetHighlighters());
    ApplyThemeColor(inEditor, darkGrey);
    EXPECT_EQ(inEditor.GetKeyAttri()->GetForeground(), clYellow);
    EXPECT_EQ(inEditor.GetKeyAttri()->GetBackground(), darkGrey);
    settings.Reset();
}

QStringList Describe(const TColumnsCache& cache)
{
    QStringList items;
    for (TColumnsCacheItem* item : cache)
        items << item->AliasName + "." + item->TableName + ":" + item->GetColumns()->GetCommaText();
    return items;
}

TEST_F(Settings, ColumnLayoutsStayUniqueAndAnnounceEveryChange)
{
    TColumnsCache& cache = *All.GetColumnsCache();
    cache.SetColumns("A", "t", {"old"});
    cache.SetColumns("B", "t", {"b"});
    cache.SetColumns("A", "T", {"upper"});
    const std::pair<std::function<void()>, QStringList> steps[] = {
        {[&] {
             cache.SetColumns("A", "t", {"x", "y"});
         },
         {"A.t:x,y", "B.t:b", "A.T:upper"}},
        {[&] { cache.RenameAlias("A", "B"); }, {"B.t:x,y", "B.T:upper"}},
        {[&] { cache.RenameTable("B", "T", "u"); }, {"B.t:x,y", "B.u:upper"}},
        {[&] { cache.RenameTable("B", "u", "t"); }, {"B.t:upper"}},
        {[&] { cache.SetColumns("C", "t", {"c"}); }, {"B.t:upper", "C.t:c"}},
        {[&] { cache.ClearAlias("B"); }, {"C.t:c"}},
        {[&] { cache.SetColumns("C", "t", {}); }, {}}};
    for (const auto& [change, expected] : steps) {
        Notified.clear();
        change();
        cache.RenameAlias("B", "B");
        EXPECT_EQ(Describe(cache), expected);
        EXPECT_TRUE(Notified.contains("ColumnsCache"));
    }
}

} // namespace
