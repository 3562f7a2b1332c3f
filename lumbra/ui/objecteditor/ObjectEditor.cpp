#include "lumbra/ui/objecteditor/ObjectEditor.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/objecteditor/Registry.h"
#include "platform/rtl/Text.h"

namespace {

std::vector<std::unique_ptr<TObjectEditor>> ObjectEditors;

/// The descriptors that agree in an attribute, in the order in which its values first appear.
QList<QList<const TProperty*>> GroupedBy(const QString& attribute, const QList<const TProperty*>& descriptors)
{
    TStringList values;
    QList<QList<const TProperty*>> groups;
    for (const TProperty* descriptor : descriptors) {
        const QString value = descriptor->GetValue(attribute);
        int index = values.IndexOf(value);
        if (index < 0) {
            index = values.Add(value);
            groups.emplaceBack();
        }
        groups[index].append(descriptor);
    }
    return groups;
}

} // namespace

void TObjectEditor::RegisterPropertyEditor(TStartup& startup, const TPropertyEditor& editor)
{
    RegisterUntilShutdown(startup, FPropertyEditors, &editor);
}

void TObjectEditor::RegisterAttribute(TStartup& startup, TPropertyClass descriptorClass)
{
    RegisterUntilShutdown(startup, FDescriptorClasses, descriptorClass);
}

std::unique_ptr<TObjectViewModel> TObjectEditor::CreateViewModel(TClass sourceClass, const TEditorContextRef& context)
{
    if (auto viewModel = context ? context->CreateViewModel(sourceClass) : nullptr)
        return viewModel;
    const TObjectViewModelClass registered = FindObjectViewModel(sourceClass);
    return registered ? registered() : std::make_unique<TObjectViewModel>();
}

void TObjectEditor::AddAutomaticDescriptors(TObjectViewModel& viewModel)
{
    for (const TPropertyInfo& property : viewModel.SourceClassType().Properties()) {
        std::unique_ptr<TProperty> descriptor;
        for (auto create = FDescriptorClasses.rbegin(); !descriptor && create != FDescriptorClasses.rend(); ++create)
            descriptor = (*create)(property);
        if (descriptor && !viewModel.PropertyByName(property.Name())) {
            descriptor->Initialize(property);
            viewModel.Add(std::move(descriptor));
        }
    }
}

const TPropertyEditor* TObjectEditor::FindPropertyEditor(const TPropertyInfo& property, const TProperty& descriptor)
{
    if (descriptor.EditorClass)
        return descriptor.EditorClass;
    const auto found = std::find_if(FPropertyEditors.rbegin(), FPropertyEditors.rend(),
                                    [&](const auto* editor) { return editor->HandlesProperty(property, descriptor); });
    return found != FPropertyEditors.rend() ? *found : nullptr;
}

TObjectEditorHelper* TObjectEditor::MakeObjectView(TClass sourceClass, QObject* container,
                                                   const TEditorContextRef& context)
{
    Assert(sourceClass && container, "A view needs a class and a container");
    const auto trace = TLogging::BeginProc("TObjectEditor.MakeObjectView", sourceClass.Name());
    ClearContainer(*container);
    const std::unique_ptr<TObjectViewModel> viewModel = CreateViewModel(sourceClass, context);
    if (viewModel->Properties().empty())
        AddAutomaticDescriptors(*viewModel);
    Assert(viewModel->ShowList || viewModel->ShowTabs, "A view needs a list of its pages or tabs");

    SetFormTitle(*container, *viewModel);
    TObjectEditorHelper& helper = CreateHelper(*container, sourceClass, context);
    helper.SetBuffered(viewModel->ShowOkButton || viewModel->ShowCancelButton || viewModel->ShowApplyButton);
    BuildPages(helper, *viewModel);
    // After the pages, because the Tab key follows the order in which controls were made.
    if (helper.GetBuffered())
        CreateButtonContainer(helper, *viewModel);
    helper.AlignLabels();
    helper.MapListBoxToPageControl();
    helper.InitializeBuffer();
    ResizeFormContainer(helper);
    return &helper;
}

void TObjectEditor::BuildPages(TObjectEditorHelper& helper, const TObjectViewModel& viewModel)
{
    TDescriptors descriptors;
    for (const auto& descriptor : viewModel.Properties())
        descriptors.append(descriptor.get());
    const QList<TDescriptors> pages = GroupedBy("Page", descriptors);
    for (const TDescriptors& page : pages)
        helper.Pages().Add(page.first()->GetValue("Page"));

    if (viewModel.ShowList && pages.size() > 1)
        CreateList(helper);
    CreatePageContainers(helper, viewModel);
    for (int page = 0; page < pages.size(); ++page) {
        for (const TDescriptors& group : GroupedBy("Group", pages[page]))
            BuildGroup(helper, *helper.Pages().GetObject(page), group);
    }
}

void TObjectEditor::BuildGroup(TObjectEditorHelper& helper, QObject& page, const TDescriptors& rows)
{
    const bool alignToClient = std::ranges::any_of(rows, [](const auto* row) { return row->IsTrue("AlignToClient"); });
    QObject& group = CreateGroupBox(page, rows.first()->GetValue("Group"), helper, alignToClient);

    const TPropertyEditor* previous = nullptr;
    for (const TProperty* descriptor : rows) {
        const TPropertyInfo* property = helper.GetSourceClass().FindProperty(descriptor->Name);
        const bool shown = property && !descriptor->IsFalse("ShowInEditor");
        const TPropertyEditor* editor = shown ? FindPropertyEditor(*property, *descriptor) : nullptr;
        if (!editor)
            continue;
        if (previous && (previous->RequiresSeparators() || editor->RequiresSeparators()))
            AddSeparator(group);
        QObject& row = CreatePropertyContainer(group, *descriptor, helper, *editor);
        if (!descriptor->GetValue("Label").isEmpty())
            CreateLabel(*descriptor, row, helper);
        editor->AddPropertyEditor(*property, *descriptor, row, helper);
        previous = editor;
    }
}

bool TObjectEditor::EditObject(QObject* source, const TEditorContextRef& context)
{
    Assert(source != nullptr, "EditObject needs an object");
    const auto trace = TLogging::BeginProc("TObjectEditor.EditObject");
    const std::unique_ptr<QObject> form = CreateFormContainer(ClassOf(source).Name() + "_Editor");
    MakeObjectView(ClassOf(source), form.get(), context)->SetSource(source);
    const TEndWatch sourceEnd(source, [&] { CancelFormContainer(*form); });
    return ShowFormContainer(form.get()) && sourceEnd.Subject();
}

TObjectEditor& ObjectEditorClass()
{
    Assert(!ObjectEditors.empty(), "The object editor has not been started");
    return *ObjectEditors.back();
}

void SetObjectEditorClass(TStartup& startup, std::unique_ptr<TObjectEditor> editor)
{
    RegisterUntilShutdown(startup, ObjectEditors, std::move(editor));
}
