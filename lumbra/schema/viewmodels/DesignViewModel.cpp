#include "lumbra/schema/viewmodels/DesignViewModel.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/schema/design/ApplyDesign.h"
#include "platform/rtl/Localize.h"

TObjectDesignViewModel::TObjectDesignViewModel(TClass sourceClass, std::unique_ptr<TSQLiteBaseEditor> editor)
    : FSourceClass(sourceClass), FEditor(std::move(editor))
{
    SetTitle(Localize("Design"));
    PropertyBinding().Add(FEditor.get(), "Modified", this, "Modified");
}

void TObjectDesignViewModel::SetCurrentObject(QObject* value)
{
    if (value == FCurrentObject)
        return;
    FCurrentObject = value;
    FCurrentObjectEnd.Watch(value, [this] { SetCurrentObject(nullptr); });
    SetSource(ClassOf(value).InheritsFrom(FSourceClass) ? value : nullptr);
    NotifyPropertyChanged("CurrentObject");
}

void TObjectDesignViewModel::SetSource(QObject* value)
{
    FEditor->SetSource(value);
    FSourceEnd.Watch(value, [this] { SetSource(nullptr); });
    ChangeProperty(FSource, value, "Source");
}

void TObjectDesignViewModel::SetTarget(QObject* value)
{
    FEditor->SetDest(value);
    FTargetEnd.Watch(value, [this] { SetTarget(nullptr); });
    ChangeProperty(FTarget, value, "Target");
}

void TObjectDesignViewModel::EditorApply(QObject*, QObject* Source, QObject* Target)
{
    Assert(ClassOf(Target).InheritsFrom(FSourceClass), "The design is not of the designer's class");
    TDLSQLiteMetadata* owner = GetOwningMetadata(Target);
    TDLSQLiteMetadata* model = owner ? owner : GetCurrentMetadata();
    if (!model || !model->GetDatabase())
        throw Exception(Localize("Database not assigned."));

    // No refresh until the end: it might free Source, and the view would free Target with it.
    try {
        model->Update([&] { ApplyDesignChange(*model->GetDatabase(), FEditor->Plan(Source, *Target)); });
    } catch (const EDesignOutdated&) {
        FAsync->DoLater({this, &TObjectDesignViewModel::ReloadDesign}, toIfNotQueued);
        throw;
    }
}

void TObjectDesignViewModel::ReloadDesign()
{
    const QPointer source(FSource);
    SetSource(nullptr);
    SetSource(source);
}

TLumbraDesignViewModel::TLumbraDesignViewModel()
{
    SetTitle(Localize("Design"));
    for (TObjectDesignViewModel* designer : Designers())
        designer->AddObserver({this, &TLumbraDesignViewModel::DesignerChanged});
}

void TLumbraDesignViewModel::SetSourceObject(QObject* value)
{
    if (value == FSourceObject)
        return;
    FSourceObject = value;
    FSourceObjectEnd.Watch(value, [this] { SetSourceObject(nullptr); });
    // Before a designer is shown: until it has the object it holds a new one, which counts as modified.
    for (TObjectDesignViewModel* designer : Designers())
        designer->SetCurrentObject(value);
    SetSourceClass(ClassOf(value));
    NotifyPropertyChanged("SourceObject");
}

void TLumbraDesignViewModel::SetSourceClass(TClass value)
{
    if (!ChangeProperty(FSourceClass, value, "SourceClass"))
        return;
    // The new designer shows before the old one hides, so that the tab is never empty in between.
    for (const bool visible : {true, false}) {
        for (TObjectDesignViewModel* designer : Designers()) {
            if ((designer->GetSourceClass() == value) == visible)
                designer->SetVisible(visible);
        }
    }
}

void TLumbraDesignViewModel::ResetTab()
{
    for (TObjectDesignViewModel* designer : Designers()) {
        if (designer->GetVisible())
            return designer->ResetTab();
    }
}

void TLumbraDesignViewModel::DesignerChanged(QObject*, const QString&)
{
    const auto designers = Designers();
    const auto designing = std::find_if(designers.begin(), designers.end(),
                                        [](const auto* designer) { return designer->GetSource() != nullptr; });
    SetTitle(designing == designers.end() ? Localize("Design") : (*designing)->GetTitle());
    SetModified(std::any_of(designers.begin(), designers.end(),
                            [](const auto* designer) { return designer->GetVisible() && designer->GetModified(); }));
}
