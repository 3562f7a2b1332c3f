#include "lumbra/ui/forms/ViewForm.h"
#include "lumbra/core/ServiceLocator.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/ViewFactory.h"
#include "platform/rtl/StringList.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QScreen>

class TPlacementStore : public TObject, public IPlacementSettings {
    Q_OBJECT
    Q_INTERFACES(IPlacementSettings)
public:
    TStringList* GetPlacements() const override { return &FLines; }
    void SetPlacements(TStringList* value) override { FLines.Assign(*value); }

private:
    mutable TStringList FLines;
};

class TSplashModel : public TViewModel {
    Q_OBJECT
public:
    Q_INVOKABLE TSplashModel() = default;
    bool IsSplashScreen() const override { return true; }
};

class TMainModel : public TViewModel {
    Q_OBJECT
public:
    Q_INVOKABLE TMainModel() = default;
    bool IsMainViewModel() const override { return true; }
};

namespace {

class FormPlacement : public testing::Test {
protected:
    static std::unique_ptr<TViewForm> Open()
    {
        auto form = std::make_unique<TViewForm>();
        form->SetPersistPlacement(true);
        form->SetName("Editor");
        ShowActive(*form);
        return form;
    }

    TPlacementStore Store;
    const TServiceRegistration Service = RegisterService<TPlacementStore, IPlacementSettings>(&Store);
};

TEST_F(FormPlacement, SurvivesSeveralRunsWithoutDrift)
{
    const QRect place(120, 90, 300, 200);
    auto form = Open();
    form->setGeometry(place);
    for (int run = 0; run < 3; ++run) {
        form->Close();
        form = Open();
        EXPECT_EQ(form->geometry(), place);
    }
}

TEST_F(FormPlacement, MaximizedFormRemembersItsNormalSizeToo)
{
    const TWindowPlacement stored{QRect(120, 90, 300, 200), true};
    Store.GetPlacements()->SetValue("Editor", stored.ToText());
    const auto form = Open();
    EXPECT_TRUE(form->isMaximized());
    form->Close();
    EXPECT_EQ(FindStoredPlacement("Editor"), stored);
}

TEST_F(FormPlacement, LostMonitorOrDamagedTextStillGiveAWindowInView)
{
    for (const QString& text : {TWindowPlacement{QRect(5000, -900, 300, 200)}.ToText(), QString("2C00damaged")}) {
        Store.GetPlacements()->SetValue("Editor", text);
        const auto form = Open();
        EXPECT_TRUE(form->screen()->geometry().contains(form->geometry())) << text;
        EXPECT_GE(form->frameGeometry().top(), 0) << text;
    }
}

TEST(ViewForm, TakesSizeAndFontFromTheMainFormOnceThereIsOne)
{
    TViewForm main;
    EXPECT_EQ(main.width(), main.screen()->size().width() * 4 / 5);
    main.GetFont()->SetSize(14);
    GetUxGuide().SetMainForm(&main);

    const TViewForm dialog;
    EXPECT_EQ(dialog.width(), 50 * GetUxGuide().GetHorzBaseUnits());
    EXPECT_EQ(dialog.font().pointSize(), 14);
}

TEST(ViewForm, ExecuteShowsItSelectedAndThenFreesIt)
{
    const QPointer form = new TViewForm;
    TDialogDriver user({[&](QDialog&) {
        EXPECT_TRUE(form->GetSelected());
        form->Close();
    }});
    form->Execute(nullptr);
    ProcessEvents();
    EXPECT_TRUE(form.isNull());
}

template <class Model>
struct TFactoryOf : TViewFactoryVcl {
    TClass ViewModelClass() const override { return TClass::Of<Model>(); }
    void BindViewModelToView(TViewModel& viewModel, TViewModel* mainViewModel, QObject&) const override
    {
        viewModel.SetTitle(!mainViewModel ? "before main" : mainViewModel == &viewModel ? "main" : "after main");
    }
};

TEST(ViewFactory, FirstMainViewModelAndItsFormStayTheMainOnes)
{
    TViewFactories factories;
    factories.RegisterViewFactoryClass(std::make_unique<TFactoryOf<TSplashModel>>());
    factories.RegisterViewFactoryClass(std::make_unique<TFactoryOf<TMainModel>>());

    const auto splash = factories.CreateServiceClasses(TClass::Of<TSplashModel>());
    const auto main = factories.CreateServiceClasses(TClass::Of<TMainModel>());
    const auto second = factories.CreateServiceClasses(TClass::Of<TMainModel>());

    EXPECT_EQ(splash.ViewModel->GetTitle(), "before main");
    EXPECT_EQ(main.ViewModel->GetTitle(), "main");
    EXPECT_EQ(second.ViewModel->GetTitle(), "after main");
    ASSERT_EQ(TForm::MainForm(), main.View.get());
    EXPECT_EQ(TForm::MainForm()->GetName(), "TMainModel");
    EXPECT_EQ(main.ViewModel->GetViewContainer(), main.View.get());
}

TEST(ViewFactory, ServesExactlyOneClassAndOnlyOnce)
{
    TViewFactories factories;
    factories.RegisterViewFactoryClass(std::make_unique<TFactoryOf<TViewModel>>());
    EXPECT_RAISES(factories.RegisterViewFactoryClass(std::make_unique<TFactoryOf<TViewModel>>()), Exception,
                  "View factory already registered for TViewModel");
    EXPECT_RAISES(factories.CreateServiceClasses(TClass::Of<TMainModel>()), Exception,
                  "View factory class not found for TMainModel");
}

} // namespace

#include "ViewFormTest.moc"
