#pragma once

#include "lumbra/ui/objecteditor/ObjectEditor.h"

/// Builds views of widgets: the page list and the pages side by side, below them the messages of the validation and
/// the buttons. Containers must be widgets with a box layout or none, and editors TVclPropertyEditors.
class TVclObjectEditor : public TObjectEditor {
public:
    /// A TViewForm.
    std::unique_ptr<QObject> CreateFormContainer(const QString& name) override;
    bool ShowFormContainer(QObject* container) override;

protected:
    void ClearContainer(QObject& container) override;
    void SetFormTitle(QObject& container, const TObjectViewModel& viewModel) override;
    TObjectEditorHelper& CreateHelper(QObject& container, TClass sourceClass,
                                      const TEditorContextRef& context) override;
    void CreateList(TObjectEditorHelper& helper) override;
    void CreatePageContainers(TObjectEditorHelper& helper, const TObjectViewModel& viewModel) override;
    QObject& CreateGroupBox(QObject& page, const QString& caption, TObjectEditorHelper& helper,
                            bool alignToClient) override;
    void AddSeparator(QObject& group) override;
    QObject& CreatePropertyContainer(QObject& group, const TProperty& descriptor, TObjectEditorHelper& helper,
                                     const TPropertyEditor& editor) override;
    void CreateLabel(const TProperty& descriptor, QObject& row, TObjectEditorHelper& helper) override;
    void CreateButtonContainer(TObjectEditorHelper& helper, const TObjectViewModel& viewModel) override;
    void ResizeFormContainer(TObjectEditorHelper& helper) override;
    void CancelFormContainer(QObject& container) override;
};
