#pragma once

#include "lumbra/core/objects/Collections.h"
#include "lumbra/core/objects/JSONSerializer.h"

/// A library that adds functions, collations or modules to SQLite, and the entry point that does it.
/// The one list that holds an entry owns it. Only the published properties are stored and copied.
class TSQLiteExtension : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString FileName READ GetFileName WRITE SetFileName)
    Q_PROPERTY(QString EntryPoint READ GetEntryPoint WRITE SetEntryPoint)
    Q_PROPERTY(bool Auto READ GetAuto WRITE SetAuto)
public:
    Q_INVOKABLE TSQLiteExtension() = default;
    TSQLiteExtension(QString fileName, QString entryPoint)
        : FFileName(std::move(fileName)), FEntryPoint(std::move(entryPoint))
    {}

    const QString& GetFileName() const { return FFileName; }
    void SetFileName(const QString& value) { FFileName = value; }
    /// Empty for the library's default entry point.
    const QString& GetEntryPoint() const { return FEntryPoint; }
    void SetEntryPoint(const QString& value) { FEntryPoint = value; }
    /// Registered for every connection that opens later, instead of loaded into one.
    bool GetAuto() const { return FAuto; }
    void SetAuto(bool value) { FAuto = value; }

    /// The letter case of the file name matters, as it does to the file system; that of the entry point doesn't.
    bool Is(const QString& fileName, const QString& entryPoint) const;

    /// Null unless the driver loaded the library itself.
    void* ExtensionHandle = nullptr;
    void* EntryPointAddr = nullptr;

private:
    QString FFileName;
    QString FEntryPoint;
    bool FAuto = false;
};

/// The extensions of one connection, driver or statement, each once. Owns its entries; main thread only.
class TExtensionList : public TZentObjectList<TSQLiteExtension> {
    Q_OBJECT
public:
    Q_INVOKABLE TExtensionList() = default;

    /// Answers -1 and leaves the item to the caller when there is an entry with the same published properties.
    int Add(QObject* item) override;
    /// The same, but an item that is declined is freed.
    int Add(std::unique_ptr<TSQLiteExtension> item);
    void Assign(const TZentObjectList<TSQLiteExtension>& source);

    /// Null when there is none, be it automatic or not.
    TSQLiteExtension* Find(const QString& fileName, const QString& entryPoint) const;
    TSQLiteExtension* FindByEntryPointAddr(const void* entryPointAddr) const;
};

/// The automatic extensions as the settings keep them between runs. Unlike `TExtensionList` it takes equal entries.
class TExtensionListExt : public TZentObjectList<TSQLiteExtension>, public IAcceptsAnyJSONType {
    Q_OBJECT
public:
    Q_INVOKABLE TExtensionListExt() = default;

    void Assign(const TZentObjectList<TSQLiteExtension>& source);
};

/// Lets the settings file name the class of its entries. Part of start-up.
void RegisterExtensionClasses();
