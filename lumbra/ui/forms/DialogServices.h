#pragma once

// The dialogs that view models may ask for. They know them only as services, never as windows.

#include "lumbra/core/ServiceLocator.h"

#include <QObject>
#include <QStringList>

#include <memory>
#include <vector>

enum TOpenOption { ofOverwritePrompt = 1 << 0, ofFileMustExist = 1 << 1, ofEnableSizing = 1 << 2 };
Q_DECLARE_FLAGS(TOpenOptions, TOpenOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TOpenOptions)

/// Asks for the name of a file to open or to save.
class IOpenDialog {
public:
    virtual ~IOpenDialog() = default;

    virtual bool GetIsSaveDialog() const = 0;
    virtual void SetIsSaveDialog(bool value) = 0;
    /// Added to a name that was typed without extension. "sql", ".sql" and "*.sql" mean the same.
    virtual QString GetDefaultExt() const = 0;
    virtual void SetDefaultExt(const QString& value) = 0;
    /// The proposal, and after Execute the choice.
    virtual QString GetFileName() const = 0;
    virtual void SetFileName(const QString& value) = 0;
    /// Pairs of description and patterns: "Databases|*.db;*.db3|All files|*.*".
    virtual QString GetFilter() const = 0;
    virtual void SetFilter(const QString& value) = 0;
    virtual QString GetInitialDir() const = 0;
    virtual void SetInitialDir(const QString& value) = 0;
    virtual TOpenOptions GetOptions() const = 0;
    virtual void SetOptions(TOpenOptions value) = 0;
    virtual QString GetTitle() const = 0;
    virtual void SetTitle(const QString& value) = 0;

    /// A name that was typed elsewhere, as Execute would answer it. One that has an extension keeps it.
    virtual QString WithDefaultExt(const QString& name) const = 0;
    /// True when the user has chosen a file.
    virtual bool Execute() = 0;
};

Q_DECLARE_INTERFACE(IOpenDialog, "{3DE36EB0-516D-4E70-BB13-EEEDCC28DA92}")

/// Asks a question with one button for each option.
class IOptionDialog {
public:
    virtual ~IOptionDialog() = default;

    /// The index of the chosen option. Esc and the close box answer cancelAction.
    virtual int GetOption(const QString& caption, const QString& prompt, const QStringList& options, int defaultAction,
                          int cancelAction) = 0;
};

Q_DECLARE_INTERFACE(IOptionDialog, "{8FC01EC9-D644-45AF-8DAD-968E0E7DF81E}")

/// A new dialog from the service locator; raises when none is registered.
std::shared_ptr<IOpenDialog> GetOpenDialog();
std::shared_ptr<IOptionDialog> GetOptionDialog();

/// For start-up: both dialogs, the guide and the image tools are services for as long as the answer is kept.
[[nodiscard]] std::vector<TServiceRegistration> RegisterUIServices();
