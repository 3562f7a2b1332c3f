#pragma once

#include "lumbra/ui/objecteditor/ObjectViewModel.h"

/// The rules of one use of the object editor; the dialogs of list items inside it follow them too.
/// It is shared by its users, and asked on the main thread.
class IObjectEditorContext {
public:
    virtual ~IObjectEditorContext() = default;

    /// Whether OK can be pressed while nothing has changed.
    virtual bool GetAcceptSameValue() const = 0;
    virtual void SetAcceptSameValue(bool value) = 0;
    /// Null leaves the class to its registered view model.
    virtual std::unique_ptr<TObjectViewModel> CreateViewModel(TClass sourceClass) = 0;
    /// One line for each problem.
    virtual void Validate(QObject* source, TStringList& errors) = 0;
    /// Gets each new buffer before it is shown.
    virtual void SetDefault(QObject* source) = 0;
    /// The height of the memo that shows the problems; 0 for none.
    virtual int GetValidatorRows() const = 0;
    virtual bool IsValid(QObject* source) = 0;
};

/// Null stands for no rules at all.
using TEditorContextRef = std::shared_ptr<IObjectEditorContext>;

/// The context to derive from.
/// It has no view models, defaults or complaints, and wants a change before OK.
class TObjectEditorContext : public IObjectEditorContext {
public:
    bool GetAcceptSameValue() const override { return FAcceptSameValue; }
    void SetAcceptSameValue(bool value) override { FAcceptSameValue = value; }
    std::unique_ptr<TObjectViewModel> CreateViewModel(TClass) override { return nullptr; }
    void Validate(QObject*, TStringList& errors) override { errors.Clear(); }
    void SetDefault(QObject*) override {}
    int GetValidatorRows() const override { return 0; }

    bool IsValid(QObject* source) final
    {
        TStringList errors;
        Validate(source, errors);
        return errors.IsEmpty();
    }

private:
    bool FAcceptSameValue = false;
};
