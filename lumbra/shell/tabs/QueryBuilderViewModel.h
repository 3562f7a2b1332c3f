#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/Metadata.h"

/// The tab of the query builder: the SQL that was built, and the diagram as a text that only the view understands.
/// Each open database keeps a layout of its own until it is closed. Main thread only.
class TLumbraQueryBuilderViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteMetadata* CurrentMetadata READ GetCurrentMetadata WRITE SetCurrentMetadata)
    PUBLISHED(QString, SQL)
    Q_PROPERTY(QString Layout READ GetLayout WRITE SetLayout)
    /// The layout is the one that was last loaded or saved.
    PUBLISHED(bool, Saved)
public:
    Q_INVOKABLE TLumbraQueryBuilderViewModel();

    TNotifyEvent OnMetadataChange;

    TDLSQLiteMetadata* GetCurrentMetadata() const { return FCurrentMetadata; }
    void SetCurrentMetadata(TDLSQLiteMetadata* value);
    const QString& GetLayout() const { return FLayout; }
    void SetLayout(const QString& value);

    /// Both ask for a file when the name is empty. Save answers Saved.
    Q_INVOKABLE void Load(const QString& AFileName);
    Q_INVOKABLE bool Save(const QString& AFileName);

    /// Tables, virtual tables and views, in place of what the list holds.
    Q_INVOKABLE void QueryBuilderGetTables(QObject* Sender, TStringList& Tables) const;
    /// Behind what the list holds.
    Q_INVOKABLE void QueryBuilderGetTableFields(QObject* Sender, const QString& TableName, TStringList& Fields) const;

private:
    QPointer<TDLSQLiteMetadata> FCurrentMetadata;
    QString FLayout;
};

/// The display names in a list of tables or views.
QStringList NamesOfItems(const TZentObjectListBase& items);
/// Of a table, a view or a virtual table; empty for anything else.
QStringList ColumnNamesOf(const TMetadataBaseItem* object);
