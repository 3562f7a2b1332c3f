#include "lumbra/binding/PropertyBinding.h"

#include "lumbra/binding/PersistedProperties.h"
#include "tests/lumbra/binding/Panel.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;

class TStore : public TObject, public IPersistedProperties {
    Q_OBJECT
    Q_INTERFACES(IPersistedProperties)
public:
    TStringList* GetStoredProperties() const override { return FLines.get(); }
    void SetStoredProperties(TStringList* value) override { FLines->Assign(*value); }

private:
    std::unique_ptr<TStringList> FLines = std::make_unique<TStringList>();
};

namespace {

class PropertyBindings : public testing::Test {
protected:
    TPropertyBinding Bindings;
    std::unique_ptr<TViewModel> Model = std::make_unique<TViewModel>();
    std::unique_ptr<TPanel> View = std::make_unique<TPanel>();
    std::unique_ptr<TPanel> Other = std::make_unique<TPanel>();
};

TEST_F(PropertyBindings, TwoWayPairComesToRest)
{
    Model->SetTitle("a");
    Bindings.Add(Model.get(), "title", View.get(), "CAPTION");
    Bindings.Add(View.get(), "Caption", Model.get(), "Title", "onchange");
    EXPECT_EQ(View->GetCaption(), "a");
    Model->SetTitle("A");
    EXPECT_EQ(View->GetCaption(), "A");
    View->SetCaption("typed");
    EXPECT_EQ(Model->GetTitle(), "typed");
    EXPECT_EQ(View->Writes, 3);
}

TEST_F(PropertyBindings, ValuesAreConvertedByTheDeclaredTypes)
{
    const struct {
        const char* From;
        QVariant Value;
        const char* To;
        QVariant Expected;
    } cases[] = {
        {"Side", "sdRight", "Height", 2},
        {"Height", 1, "Side", "sdTop"},
        {"Checked", true, "Height", 1},
        {"Height", 2, "Checked", true},
        {"Styles", "stBold,stUnderline", "Height", 5},
        {"Height", 6, "Styles", "stItalic,stUnderline"},
        {"Side", "sdTop", "Caption", "sdTop"},
        {"Height", 12, "Caption", "12"},
        {"Shortcut", QKeySequence("Ctrl+O"), "Shortcut", QKeySequence("Ctrl+O")},
    };
    for (const auto& row : cases) {
        TPanel source;
        TPanel target;
        SetPropValue(&source, row.From, row.Value);
        Bindings.Add(&source, row.From, &target, row.To);
        EXPECT_EQ(GetPropValue(&target, row.To), row.Expected) << row.From << " to " << row.To;
    }
}

TEST_F(PropertyBindings, ARegisteredConverterGoesBeforeTheBuiltInOnes)
{
    RegisterPropertyConverter({"TShoutingConverter",
                               [](const TPropertyInfo& source, const TPropertyInfo& target) {
                                   return source.Name() == u"Side" && target.Name() == u"Title";
                               },
                               [](TBoundProperty source, TBoundProperty target) {
                                   target.Info->SetValue(target.Object,
                                                         source.Info->GetValue(source.Object).toString().toUpper());
                               }});
    SetPropValue(View.get(), "Side", "sdTop");
    Bindings.Add(View.get(), "Side", Model.get(), "Title");
    Bindings.Add(View.get(), "Side", Other.get(), "Caption");
    EXPECT_EQ(Model->GetTitle(), "SDTOP");
    EXPECT_EQ(Other->GetCaption(), "sdTop");
}

TEST_F(PropertyBindings, LinesAreCopiedNotShared)
{
    auto source = std::make_unique<TPanel>();
    source->SetCaption("a\nb");
    Bindings.Add(source.get(), "Caption", source.get(), "Lines");
    Bindings.Add(source.get(), "Lines", View.get(), "Lines");
    Bindings.Add(source.get(), "Lines", View.get(), "Caption");
    source.reset();
    EXPECT_THAT(View->Lines.Lines(), ElementsAre("a", "b"));
    EXPECT_EQ(View->GetCaption(), "a\r\nb");
}

TEST_F(PropertyBindings, RefusalsLeaveNoBinding)
{
    const auto add = [&](const char* from, const char* to, const char* event) {
        return RaisedMessage<EBindingException>([&] { Bindings.Add(View.get(), from, Model.get(), to, event); });
    };
    EXPECT_EQ(add("Text", "Title", ""), "Property Text does not exist in class TPanel");
    EXPECT_EQ(add("Caption", "Text", "OnChange"), "Property Text does not exist in class TViewModel");
    EXPECT_EQ(add("Model", "Title", "OnChange"), "Unhandled conversion from TViewModel to QString");
    EXPECT_EQ(add("Caption", "Title", "OnEdit"), "TPanel.OnEdit is not published");
    EXPECT_EQ(add("Caption", "Title", "OnAsk"), "TPanel.OnAsk is not TNotifyEvent");
    const auto remove = [&] { Bindings.Remove(View.get(), "Caption", Model.get(), "Title", "OnChange"); };
    EXPECT_RAISES(remove(), EBindingException, "Change event handler unassigned");
    View->OnChange = [](QObject*) {};
    EXPECT_EQ(add("Caption", "Title", "OnChange"), "Change event handler already assigned");
    EXPECT_RAISES(remove(), EBindingException, "Change event handler assigned to a different object");
}

TEST_F(PropertyBindings, RemovingOneBindingLeavesTheSourcesOthersAlive)
{
    Bindings.Add(View.get(), "Caption", Other.get(), "Caption", "OnChange");
    Bindings.Add(View.get(), "Caption", Model.get(), "Title", "OnChange");
    Bindings.Add(Model.get(), "Selected", View.get(), "Checked");
    Bindings.Add(Model.get(), "Selected", Other.get(), "Checked");

    Bindings.Remove(View.get(), "caption", Other.get(), "caption", "OnChange");
    Bindings.Remove(Model.get(), "Selected", Other.get(), "Checked");
    View->SetCaption("a");
    Model->SetSelected(true);
    EXPECT_EQ(Model->GetTitle(), "a");
    EXPECT_TRUE(View->Checked);
    EXPECT_EQ(Other->GetCaption(), "");
    EXPECT_FALSE(Other->Checked);

    Bindings.RemoveBindingsForObject(Model.get());
    Model->SetSelected(false);
    EXPECT_TRUE(View->Checked);
    EXPECT_FALSE(View->OnChange);
}

TEST_F(PropertyBindings, NewestBindingFiresFirstAndMayFreeAnotherTargetOrItsOwn)
{
    TPanel oldest;
    for (TPanel* target : {&oldest, Other.get(), View.get()})
        Bindings.Add(Model.get(), "Title", target, "Caption");
    View->OnChange = [&](QObject*) {
        EXPECT_EQ(Other->GetCaption(), "");
        Other.reset();
        View.reset();
    };
    Model->SetTitle("a");
    Model->SetTitle("b");
    EXPECT_EQ(oldest.Writes, 2);
}

TEST_F(PropertyBindings, HandlerMayFreeTheSource)
{
    Bindings.Add(Model.get(), "Title", Other.get(), "Caption");
    Bindings.Add(Model.get(), "Title", View.get(), "Caption");
    View->OnChange = [&](QObject*) { Model.reset(); };
    Model->SetTitle("a");
    EXPECT_EQ(Other->Writes, 0);
}

TEST_F(PropertyBindings, ChangeMadeWhileAnObjectEndsReachesOnlyTheLiving)
{
    const TEndWatch whileEnding(View.get(), [&] { Model->SetTitle("closing"); });
    Bindings.Add(Model.get(), "Title", View.get(), "Caption");
    Bindings.Add(Model.get(), "Title", Other.get(), "Caption");
    View->OnChange = [](QObject*) { ADD_FAILURE(); };
    View.reset();
    EXPECT_EQ(Other->GetCaption(), "closing");
}

TEST_F(PropertyBindings, FailureOfASetterReachesTheCaller)
{
    Bindings.Add(Model.get(), "Title", View.get(), "Caption");
    View->OnChange = [](QObject*) { throw Exception("Refused"); };
    EXPECT_RAISES(Model->SetTitle("a"), Exception, "Refused");
}

TEST_F(PropertyBindings, CopiedObjectIsTakenBackAtItsEndEvenAfterTheSources)
{
    View->Model = Model.get();
    Bindings.Add(View.get(), "Model", Other.get(), "Model");
    EXPECT_EQ(Other->Model, Model.get());
    View.reset();
    Model.reset();
    EXPECT_EQ(Other->Model, nullptr);
}

TEST_F(PropertyBindings, EndOfAFormerObjectLeavesItsSuccessorInPlace)
{
    TViewModel successor;
    View->Model = Model.get();
    Bindings.Add(View.get(), "Model", Other.get(), "Model");
    Other->Model = &successor;
    Model.reset();
    EXPECT_EQ(Other->Model, &successor);
}

TEST_F(PropertyBindings, SelectionOfAListReachesAViewAndNeverDangles)
{
    auto list = std::make_unique<TViewModelList>();
    Bindings.Add(list.get(), "Selected", View.get(), "Model");
    TViewModel* first = list->Add(std::make_unique<TViewModel>());
    TViewModel* second = list->Add(std::make_unique<TViewModel>());
    first->SetSelected(true);
    EXPECT_EQ(View->Model, first);
    list->Remove(first);
    EXPECT_EQ(View->Model, nullptr);
    second->SetSelected(true);
    list.reset();
    EXPECT_EQ(View->Model, nullptr);
}

TEST_F(PropertyBindings, PersistedValueIsRestoredAndKeptUpToDate)
{
    TStore store;
    TStringList& lines = *store.GetStoredProperties();
    lines.SetLines({"Grid.Height=120", "Damaged=tall"});
    const auto service = RegisterService<TStore, IPersistedProperties>(&store);

    Bindings.Persist(View.get(), "Height", "Grid.Height", "OnChange");
    Bindings.Persist(Other.get(), "Height", "Damaged");
    Bindings.Persist(Model.get(), "Title", "Title");
    EXPECT_EQ(View->Height, 120);
    EXPECT_EQ(Other->Height, 0);

    View->Height = 80;
    View->OnChange(View.get());
    Model->SetTitle("a=b");
    EXPECT_THAT(lines.Lines(), ElementsAre("Grid.Height=80", "Damaged=tall", "Title=a=b"));
    Model->SetTitle("");
    EXPECT_EQ(lines.Count(), 2);
}

} // namespace

#include "PropertyBindingTest.moc"
