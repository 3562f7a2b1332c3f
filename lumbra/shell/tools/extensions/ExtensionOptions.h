#pragma once

#include "lumbra/core/objects/NotifyProperty.h"
#include "lumbra/ui/objecteditor/Context.h"
#include "platform/rtl/Types.h"

/// The answers of the dialog that loads an extension.
/// Another file name brings the entry point that the library exports, or none.
class TExtensionOptions : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(TFileName FileName READ GetFileName WRITE SetFileName)
    PUBLISHED(QString, EntryPoint)
    PUBLISHED(bool, Auto)
public:
    Q_INVOKABLE TExtensionOptions() = default;

    const TFileName& GetFileName() const { return FFileName; }
    void SetFileName(const TFileName& value);

private:
    TFileName FFileName;
};

/// The form of that dialog.
/// Its file dialog starts in the folder of the last extension that was loaded.
class TExtensionOptionsViewModel : public TObjectViewModel {
public:
    TExtensionOptionsViewModel();
};

/// The rules of that dialog.
/// It wants a file and an entry point.
class TExtensionOptionsContext : public TObjectEditorContext {
public:
    void Validate(QObject* source, TStringList& errors) override;
};
