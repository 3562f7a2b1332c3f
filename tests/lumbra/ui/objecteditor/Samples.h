#pragma once

#include "lumbra/core/Startup.h"
#include "lumbra/core/objects/Collections.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "platform/ui/Font.h"
#include "tests/support/Testing.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QWidget>

/// An item of a list. Its age is never above 120, and it refuses the name "bad".
class TPerson : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(QString Name READ GetName WRITE SetName)
    Q_PROPERTY(int Age READ GetAge WRITE SetAge)
    Q_PROPERTY(bool Active READ GetActive WRITE SetActive)
    PUBLISHED(Fonts::TFontPitch, Pitch)
public:
    Q_INVOKABLE TPerson() = default;
    explicit TPerson(QString name) : FName(std::move(name)) {}

    QString GetName() const { return FName; }
    void SetName(const QString& value);
    int GetAge() const { return FAge; }
    void SetAge(int value) { ChangeProperty(FAge, std::min(value, 120), "Age"); }
    bool GetActive() const { return FActive; }
    /// Raises for the person named "locked".
    void SetActive(bool value);

private:
    QString FName;
    int FAge = 18;
    bool FActive = false;
};

/// Has a property for each simple editor.
class TSample : public TNotifyPropertyChanged {
    Q_OBJECT
    PUBLISHED(QString, Text)
    PUBLISHED(QString, Choice)
    PUBLISHED(bool, Flag)
    PUBLISHED(int, Number)
    PUBLISHED(qint64, Large)
    PUBLISHED(Fonts::TFontPitch, Pitch)
    PUBLISHED(Fonts::TFontStyles, Styles)
    PUBLISHED(TColor, Color)
    PUBLISHED(TFileName, File)
    PUBLISHED(TDirectoryName, Folder)
    Q_PROPERTY(TStringList* Lines READ GetLines WRITE SetLines)
    Q_PROPERTY(TFont* Font READ GetFont WRITE SetFont)
public:
    Q_INVOKABLE TSample();

    TStringList* GetLines() { return &FLines; }
    void SetLines(TStringList* value) { FLines.SetLines(value->Lines()); }
    TFont* GetFont() { return &FFont; }
    void SetFont(TFont* value) { FFont.Assign(*value); }

private:
    TStringList FLines;
    TFont FFont;
};

/// A context whose view models and complaints come from the test.
class TTestContext : public TObjectEditorContext {
public:
    using TDescribe = std::function<void(TObjectViewModel&)>;

    explicit TTestContext(TDescribe describe) : FDescribe(std::move(describe)) {}

    std::function<QString(QObject*)> Complaint;

    std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass) override;
    void Validate(QObject* source, TStringList& errors) override;
    int GetValidatorRows() const override { return Complaint ? 2 : 0; }

private:
    TDescribe FDescribe;
};

/// Starts the object editor, and has a window to build a view in.
class TObjectEditorTest : public testing::Test {
protected:
    TObjectEditorTest();

    TObjectEditorHelper& Show(QObject& source, const TEditorContextRef& context);
    TObjectEditorHelper& Show(QObject& source, const TTestContext::TDescribe& describe);

    TStartup Startup;
    std::vector<TServiceRegistration> Services;
    QWidget Panel;
};

/// The control of a property's row, among those that are not hidden for good.
template <class Control>
Control& RowControl(const QWidget& view, const QString& propertyName)
{
    auto* control = view.findChild<Control*>(propertyName);
    Assert(control != nullptr, "No control for " + propertyName);
    return *control;
}

bool CanPress(const QWidget& view, const QString& caption);
/// Replaces the control's text key by key, and leaves the edit open.
void TypeInto(QWidget& control, const QString& text);
