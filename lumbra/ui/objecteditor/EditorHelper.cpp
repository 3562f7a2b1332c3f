#include "lumbra/ui/objecteditor/EditorHelper.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Guard.h"

#include <QScopeGuard>

namespace {

/// Gives the buffer what has changed in the source since the original, where the user has changed nothing.
void AdoptChangesOfOthers(const QObject* original, const QObject* source, QObject* buffer)
{
    const QStringList edited = GetChangedProperties(original, buffer);
    for (const QString& name : GetChangedProperties(original, source)) {
        if (edited.contains(name))
            continue;
        const TPropertyInfo& property = ClassOf(source).GetProperty(name);
        if (property.Kind() == TTypeKind::Object)
            property.SetObject(buffer, property.GetObject(source));
        else
            property.SetValue(buffer, property.GetValue(source));
    }
}

} // namespace

void TEditorHelper::SetSource(TNotifyPropertyChanged* value)
{
    if (value == FSource)
        return;
    const auto trace = TLogging::BeginProc("TEditorHelper.SetSource");
    if (FSource)
        RemoveBindings();
    FSource = value;
    if (FSource)
        AddBindings();
}

TObjectEditorHelper::TObjectEditorHelper(QObject& container, TClass sourceClass, TEditorContextRef context)
    : TComponent(&container), FSourceClass(sourceClass), FContext(std::move(context))
{}

TObjectEditorHelper::~TObjectEditorHelper()
{
    Guard([this] { Detach(); });
}

QObject* TObjectEditorHelper::GetContainer(const QString& page) const
{
    const int index = FPages.IndexOf(page);
    return index >= 0 ? FPages.GetObject(index) : nullptr;
}

void TObjectEditorHelper::SetSource(QObject* value)
{
    const auto trace = TLogging::BeginProc("TObjectEditorHelper.SetSource");
    Assert(!value || ClassOf(value).InheritsFrom(FSourceClass), "The view was built for another class");
    if (value != GetSource() && !FRetired)
        ReplaceBuffer(value);
}

void TObjectEditorHelper::SetBuffered(bool value)
{
    if (std::exchange(FBuffered, value) != value && FBuffer)
        ReplaceBuffer(GetSource());
}

void TObjectEditorHelper::InitializeBuffer()
{
    Assert(!FBuffer, "The view has a buffer already");
    ReplaceBuffer(GetSource());
}

/// All that can fail comes first, so that a source never stands beside the buffer of another.
void TObjectEditorHelper::ReplaceBuffer(QObject* source)
{
    const auto trace = TLogging::BeginProc("TObjectEditorHelper.InitializeBuffer");
    std::shared_ptr<QObject> owned = !source ? CreateClass(FSourceClass) : FBuffered ? CloneObject(source) : nullptr;
    std::unique_ptr<QObject> original = source && FBuffered ? CloneObject(source) : nullptr;
    auto* buffer = CheckedCast<TNotifyPropertyChanged>(owned ? owned.get() : source);
    if (FContext)
        FContext->SetDefault(buffer);

    FSourceEnd.Watch(source, [this] { ReplaceBuffer(nullptr); });
    FOriginal = std::move(original);
    // The former buffer lives until nobody is bound to it any more.
    std::swap(FOwnedBuffer, owned);
    SetBuffer(buffer);
    BufferPropertyChange(buffer, {});
    OnBufferChange(this);
}

void TObjectEditorHelper::SetBuffer(TNotifyPropertyChanged* value)
{
    const auto trace = TLogging::BeginProc("TObjectEditorHelper.SetBuffer");
    const TPropertyChangedEvent observer{this, &TObjectEditorHelper::BufferPropertyChange};
    SetSourceReferences(nullptr);
    if (FBuffer)
        FBuffer->RemoveObserver(observer);
    FBuffer = value;
    if (FBuffer)
        FBuffer->AddObserver(observer);
    SetSourceReferences(value);
}

void TObjectEditorHelper::SetSourceReferences(TNotifyPropertyChanged* value)
{
    const auto trace = TLogging::BeginProc("TObjectEditorHelper.SetSourceReferences");
    for (TEditorHelper* helper : EditorHelpers())
        helper->SetSource(value);
}

QList<TEditorHelper*> TObjectEditorHelper::EditorHelpers() const
{
    QList<TEditorHelper*> helpers;
    for (QObject* child : children()) {
        if (auto* helper = dynamic_cast<TEditorHelper*>(child))
            helpers.append(helper);
    }
    return helpers;
}

bool TObjectEditorHelper::HasPendingEdit() const
{
    return std::ranges::any_of(EditorHelpers(), &TEditorHelper::HasPendingEdit);
}

bool TObjectEditorHelper::IsEdited() const
{
    return HasPendingEdit() || (FOriginal && !SameObjectProperties(FBuffer, FOriginal.get()));
}

void TObjectEditorHelper::EndEdits()
{
    for (TEditorHelper* helper : EditorHelpers())
        helper->EndEdit();
}

void TObjectEditorHelper::Detach()
{
    FSourceEnd.Reset();
    SetBuffer(nullptr);
    FOriginal.reset();
    FOwnedBuffer.reset();
}

void TObjectEditorHelper::Retire()
{
    FRetired = true;
    // Bindings of events stay: an Apply under way still owes its AfterApplyChanges.
    PropertyBinding().RemoveBindingsForObject(this);
    Detach();
    if (!FApplying)
        deleteLater();
}

void TObjectEditorHelper::Apply(QObject*)
{
    if (!FBuffer || !FBuffered || FApplying)
        return;
    EndEdits();

    // Whoever hears of the changes may free the source, give the view another, rebuild the view or close it.
    const QPointer self(this);
    const std::shared_ptr<QObject> keptBuffer = FOwnedBuffer;
    FApplying = true;
    const auto leave = qScopeGuard([&] {
        if (!self)
            return;
        FApplying = false;
        if (FRetired)
            deleteLater();
    });
    if (CustomApplyChanges)
        ApplyThroughEvents();
    else
        CopyBufferToSource();
    if (self && GetSource())
        ReplaceBuffer(GetSource());
}

void TObjectEditorHelper::CopyBufferToSource()
{
    if (!GetSource())
        return;
    AdoptChangesOfOthers(FOriginal.get(), GetSource(), FBuffer);
    CopyObjectProperties(FBuffer, GetSource());
}

void TObjectEditorHelper::ApplyThroughEvents()
{
    const QPointer self(this);
    QObject* const buffer = FBuffer;
    const auto fire = [&](TApplyChangesEvent TObjectEditorHelper::*event) {
        if (self)
            (this->*event)(this, GetSource(), buffer);
    };

    fire(&TObjectEditorHelper::BeforeApplyChanges);
    try {
        fire(&TObjectEditorHelper::OnApplyChanges);
    } catch (...) {
        Guard([&] { fire(&TObjectEditorHelper::AfterApplyChanges); });
        throw;
    }
    fire(&TObjectEditorHelper::AfterApplyChanges);
}

void TObjectEditorHelper::Cancel(QObject*)
{
    QObject* source = GetSource();
    if (source && FBuffered && (HasPendingEdit() || !SameObjectProperties(FBuffer, source))) {
        SetSourceReferences(nullptr);
        const auto showAgain = qScopeGuard([this] { Guard([this] { SetSourceReferences(FBuffer); }); });
        CopyObjectProperties(source, FBuffer);
        if (FOriginal)
            FOriginal = CloneObject(source);
        BufferPropertyChange(FBuffer, {});
    } else if (!source && FBuffered && !FRetired) {
        Reload();
    }
    OnCancelChanges(this);
}

void TObjectEditorHelper::Reset(QObject*)
{
    if (!GetSource() || !FBuffered || !dynamic_cast<IResetable*>(FBuffer))
        return;
    // The buffer ends with the view, and when the view gets another source.
    const QPointer<QObject> buffer = FBuffer;
    if (!ConfirmReset() || !buffer)
        return;
    EndEdits();
    dynamic_cast<IResetable&>(*buffer).Reset();
    BufferPropertyChange(buffer, {});
}
