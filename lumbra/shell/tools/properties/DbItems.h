#pragma once

#include "lumbra/core/objects/Collections.h"

#include <exception>

class TDLSQLiteDatabase;
class TStartup;
struct TOpenSchema;

// The settings store a class of the same name.
namespace DbProperties {

/// One schema of a connection, as the Database tab lists it.
/// The counts are texts, so that one which could not be read stays empty.
class TDbItem : public TObject {
    Q_OBJECT
    Q_PROPERTY(QString Database MEMBER Database)
    Q_PROPERTY(QString Status MEMBER Status)
    Q_PROPERTY(QString FileName MEMBER FileName)
    Q_PROPERTY(qint64 FileSize MEMBER FileSize)
    Q_PROPERTY(QString Tables MEMBER Tables)
    Q_PROPERTY(QString Views MEMBER Views)
    Q_PROPERTY(QString Indexes MEMBER Indexes)
    Q_PROPERTY(QString Triggers MEMBER Triggers)
public:
    Q_INVOKABLE TDbItem() = default;

    QString Database, Status, FileName;
    qint64 FileSize = 0;
    QString Tables, Views, Indexes, Triggers;
};

} // namespace DbProperties

/// One pragma of the selected schema.
/// Modified says that the value is the user's, and waits to be applied.
class TPragmaProperty : public TNotifyPropertyChanged {
    Q_OBJECT
    PUBLISHED(QString, Name)
    PUBLISHED(QString, Value)
    PUBLISHED(bool, Modified)
public:
    Q_INVOKABLE TPragmaProperty() = default;
};

/// The columns of the tab's grids. Part of start-up.
void RegisterDbPropertiesColumns(TStartup& startup);

enum class TAskedBy { User, Program };

/// Reads what one rebuild of the tab shows. It never waits for a lock and leaves empty what cannot be read. At its end
/// the first failure, and only that, goes to the program's exception handler, or to the log if nobody has asked.
class TPropertyReader {
public:
    TPropertyReader(TDLSQLiteDatabase& database, TAskedBy askedBy) : FDatabase(database), FAskedBy(askedBy) {}
    ~TPropertyReader();
    Q_DISABLE_COPY_MOVE(TPropertyReader)

    std::unique_ptr<DbProperties::TDbItem> ReadDbItem(const TOpenSchema& schema);
    /// By its place in the connection's table.
    std::unique_ptr<TPragmaProperty> ReadPragma(int index, const QString& schema);
    /// A lock of another program was in the way, or a transaction that has only begun. A later attempt shows more.
    bool HasPostponed() const { return FHasPostponed; }

private:
    QString Read(const QString& schema, const std::function<QString()>& read);

    TDLSQLiteDatabase& FDatabase;
    TAskedBy FAskedBy;
    std::exception_ptr FFailure;
    bool FHasPostponed = false;
};
