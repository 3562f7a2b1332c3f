#include "tests/lumbra/ui/objecteditor/Samples.h"

#include "lumbra/ui/objecteditor/Startup.h"

#include <QAbstractButton>
#include <QTest>

void TPerson::SetName(const QString& value)
{
    if (value == "bad")
        throw Exception("Bad name");
    ChangeProperty(FName, value, "Name");
}

void TPerson::SetActive(bool value)
{
    if (FName == "locked" && value != FActive)
        throw Exception("Locked");
    ChangeProperty(FActive, value, "Active");
}

TSample::TSample()
{
    FLines.OnChange = {this, [this](QObject*) { NotifyPropertyChanged("Lines"); }};
    FFont.OnChange = {this, [this](QObject*) { NotifyPropertyChanged("Font"); }};
}

std::unique_ptr<TObjectViewModel> TTestContext::CreateViewModel(TClass sourceClass)
{
    auto viewModel = std::make_unique<TObjectViewModel>(sourceClass);
    FDescribe(*viewModel);
    return viewModel;
}

void TTestContext::Validate(QObject* source, TStringList& errors)
{
    errors.SetText(Complaint ? Complaint(source) : QString());
}

TObjectEditorTest::TObjectEditorTest() : Services(RegisterUIServices())
{
    StartObjectEditor(Startup);
}

TObjectEditorHelper& TObjectEditorTest::Show(QObject& source, const TEditorContextRef& context)
{
    TObjectEditorHelper* helper = ObjectEditorClass().MakeObjectView(ClassOf(&source), &Panel, context);
    helper->SetSource(&source);
    ShowActive(Panel);
    return *helper;
}

TObjectEditorHelper& TObjectEditorTest::Show(QObject& source, const TTestContext::TDescribe& describe)
{
    return Show(source, std::make_shared<TTestContext>(describe));
}

bool CanPress(const QWidget& view, const QString& caption)
{
    return std::ranges::any_of(view.findChildren<QAbstractButton*>(), [&](const QAbstractButton* button) {
        return button->text() == caption && button->isVisible() && button->isEnabled();
    });
}

void TypeInto(QWidget& control, const QString& text)
{
    control.setFocus();
    QTest::keyClick(&control, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(&control, text);
}
