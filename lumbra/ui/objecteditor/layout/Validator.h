#pragma once

#include "lumbra/ui/objecteditor/EditorHelper.h"

class TZentMemo;

/// Shows what the context has against the buffer, after each change of it.
/// The memo is hidden while there is nothing.
class TValidator : public TEditorHelper {
public:
    TValidator(TObjectEditorHelper& owner, TZentMemo& memo);

protected:
    void AddBindings() override;
    void RemoveBindings() override;

private:
    void PropertyChange(QObject* sender, const QString& propertyName);

    TEditorContextRef FContext;
    QPointer<TZentMemo> FMemo;
};
