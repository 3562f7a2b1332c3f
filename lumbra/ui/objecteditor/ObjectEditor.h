#pragma once

#include "lumbra/ui/objecteditor/EditorHelper.h"

/// Makes the controls for one kind of property. It has no state: one object of each class serves all views.
/// What ties the controls to the buffer is a TEditorHelper, which it gives to the helper of the view.
class TPropertyEditor {
public:
    virtual ~TPropertyEditor() = default;

    virtual bool HandlesProperty(const TPropertyInfo& property, const TProperty& descriptor) const = 0;
    /// The descriptor doesn't outlive the call.
    virtual void AddPropertyEditor(const TPropertyInfo& property, const TProperty& descriptor, QObject& container,
                                   TObjectEditorHelper& helper) const = 0;
    /// Whether a line sets its row apart from the neighbours.
    virtual bool RequiresSeparators() const { return false; }
};

template <std::derived_from<TPropertyEditor> Editor>
const Editor& PropertyEditorOf()
{
    static const Editor editor;
    return editor;
}

/// Builds forms from the published properties of a class, as its view model describes them. This class decides on
/// pages, groups and rows and knows no widgets; a derived one makes the controls. Main thread only.
///
///     if (ObjectEditorClass().EditObject(&options, context)) ...
class TObjectEditor {
public:
    virtual ~TObjectEditor() = default;

    // Both registries hold until shutdown, and are searched from the last entry.
    static void RegisterPropertyEditor(TStartup& startup, const TPropertyEditor& editor);
    template <std::derived_from<TProperty> Descriptor>
    static void RegisterAttribute(TStartup& startup)
    {
        RegisterAttribute(startup, [](const TPropertyInfo& property) -> std::unique_ptr<TProperty> {
            return Descriptor::HandlesProperty(property) ? std::make_unique<Descriptor>() : nullptr;
        });
    }

    /// The context's, else the registered one, else one that shows nothing.
    static std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass, const TEditorContextRef& context = {});

    /// Builds the view in a form or a panel, in place of an earlier one. Give the helper its source afterwards.
    TObjectEditorHelper* MakeObjectView(TClass sourceClass, QObject* container, const TEditorContextRef& context = {});
    /// In a modal form. True when the user has confirmed, and only then the object has changed.
    /// The form closes as cancelled when the object ends.
    virtual bool EditObject(QObject* source, const TEditorContextRef& context = {});

    /// An empty form that remembers its size and place under the name.
    virtual std::unique_ptr<QObject> CreateFormContainer(const QString& name) = 0;
    /// Modally; true after OK.
    virtual bool ShowFormContainer(QObject* container) = 0;

protected:
    // The steps of building, in their order.
    virtual void ClearContainer(QObject& container) = 0;
    virtual void SetFormTitle(QObject& container, const TObjectViewModel& viewModel) = 0;
    virtual TObjectEditorHelper& CreateHelper(QObject& container, TClass sourceClass,
                                              const TEditorContextRef& context) = 0;
    virtual void CreateList(TObjectEditorHelper& helper) = 0;
    /// Puts a container beside each name of the helper's pages.
    virtual void CreatePageContainers(TObjectEditorHelper& helper, const TObjectViewModel& viewModel) = 0;
    /// Answers the container of the group's rows. With `alignToClient` it takes the height that the page has left.
    virtual QObject& CreateGroupBox(QObject& page, const QString& caption, TObjectEditorHelper& helper,
                                    bool alignToClient) = 0;
    virtual void AddSeparator(QObject& group) = 0;
    virtual QObject& CreatePropertyContainer(QObject& group, const TProperty& descriptor, TObjectEditorHelper& helper,
                                             const TPropertyEditor& editor) = 0;
    virtual void CreateLabel(const TProperty& descriptor, QObject& row, TObjectEditorHelper& helper) = 0;
    virtual void CreateButtonContainer(TObjectEditorHelper& helper, const TObjectViewModel& viewModel) = 0;
    virtual void ResizeFormContainer(TObjectEditorHelper& helper) = 0;

    virtual void CancelFormContainer(QObject& container) = 0;

private:
    /// Null for a property that the class doesn't describe.
    using TPropertyClass = std::unique_ptr<TProperty> (*)(const TPropertyInfo&);
    using TDescriptors = QList<const TProperty*>;

    static void RegisterAttribute(TStartup& startup, TPropertyClass descriptorClass);
    static void AddAutomaticDescriptors(TObjectViewModel& viewModel);
    static const TPropertyEditor* FindPropertyEditor(const TPropertyInfo& property, const TProperty& descriptor);
    void BuildPages(TObjectEditorHelper& helper, const TObjectViewModel& viewModel);
    void BuildGroup(TObjectEditorHelper& helper, QObject& page, const TDescriptors& rows);

    static inline std::vector<TPropertyClass> FDescriptorClasses;
    static inline std::vector<const TPropertyEditor*> FPropertyEditors;
};

/// The editor of the program; raises before StartObjectEditor.
TObjectEditor& ObjectEditorClass();
/// Until shutdown, in place of the one before.
void SetObjectEditorClass(TStartup& startup, std::unique_ptr<TObjectEditor> editor);
