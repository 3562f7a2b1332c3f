#pragma once

#include "lumbra/sql/Extensions.h"

class TDLSQLiteDatabaseExt;

/// The name of one of SQLite's text representations; empty for any other code, also one with flags.
QString EncodingName(int textRep);

/// A function that an extension has registered.
/// InstallFunction is the routine of SQLite that it called; Args is -1 for any number.
class TSQLiteFunction : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString Name MEMBER Name)
    Q_PROPERTY(QString InstallFunction MEMBER InstallFunction)
    Q_PROPERTY(int Args MEMBER Args)
    Q_PROPERTY(QString Encoding READ GetEncoding)
public:
    Q_INVOKABLE TSQLiteFunction() = default;

    QString GetEncoding() const { return EncodingName(TextRep); }

    QString Name;
    QString InstallFunction;
    int Args = 0;
    int TextRep = 0;
};

/// A collation that an extension has registered.
/// InstallFunction is the routine of SQLite that it called.
class TSQLiteCollation : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString Name MEMBER Name)
    Q_PROPERTY(QString InstallFunction MEMBER InstallFunction)
    Q_PROPERTY(QString Encoding READ GetEncoding)
public:
    Q_INVOKABLE TSQLiteCollation() = default;

    QString GetEncoding() const { return EncodingName(TextRep); }

    QString Name;
    QString InstallFunction;
    int TextRep = 0;
};

using TSQLiteFunctionList = TZentObjectList<TSQLiteFunction>;
using TSQLiteCollationList = TZentObjectList<TSQLiteCollation>;

/// An extension as the user sees it, with all that its entry point registers.
/// Loaded says that the current connection has it.
class TSQLiteExtensionInfo : public TSQLiteExtension {
    Q_OBJECT
    Q_PROPERTY(bool Loaded MEMBER Loaded)
public:
    Q_INVOKABLE TSQLiteExtensionInfo() = default;
    TSQLiteExtensionInfo(const QString& fileName, const QString& entryPoint) : TSQLiteExtension(fileName, entryPoint) {}

    bool Loaded = false;
    TSQLiteFunctionList Functions;
    TSQLiteCollationList Collations;
};

namespace SQLite3Extensions {

/// The automatic extensions of the driver and those of one connection, each once.
/// It owns its entries. Main thread only.
class TExtensionList : public TZentObjectList<TSQLiteExtensionInfo> {
public:
    /// Null when there is none.
    TSQLiteExtensionInfo* Find(const QString& fileName, const QString& entryPoint) const;
    /// Runs the entry point of each extension that is new to the list. The first failure is raised once all are listed.
    /// The connection may be null. True when anything has changed.
    bool Update(TDLSQLiteDatabaseExt* database);
};

} // namespace SQLite3Extensions
