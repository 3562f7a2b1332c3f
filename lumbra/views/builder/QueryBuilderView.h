#pragma once

#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/views/builder/QueryBuilder.h"

/// The tab of the query builder. Layout is what is stored: setting it, or another database, reloads the builder a
/// moment later, and only a change by the user goes the other way. Its tab owns it. Main thread only.
class TLumbraQueryBuilderView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(TZentQueryBuilder* QueryBuilder READ GetQueryBuilder)
    Q_PROPERTY(QString SQL READ GetSQL)
    Q_PROPERTY(QString Layout READ GetLayout WRITE SetLayout)
    Q_PROPERTY(TDLSQLiteMetadata* CurrentMetadata READ GetCurrentMetadata WRITE SetCurrentMetadata)
    Q_PROPERTY(TNotifyEvent OnSQLChange MEMBER OnSQLChange)
    Q_PROPERTY(TNotifyEvent OnLayoutChange MEMBER OnLayoutChange)
public:
    explicit TLumbraQueryBuilderView(QWidget* parent);

    TNotifyEvent OnSQLChange, OnLayoutChange;
    /// Commands of the main window, which the builder's popup menu offers.
    QPointer<QAction> QueryBuilderBuildSQL, QueryBuilderBuildAndExecuteSQL;

    TZentQueryBuilder* GetQueryBuilder() const { return FQueryBuilder; }
    /// Formatted; empty without a query.
    const QString& GetSQL() const { return FSQL; }
    const QString& GetLayout() const { return FLayout; }
    /// One that cannot be read goes to the program's exception handler, and stays until the user changes the diagram.
    void SetLayout(const QString& value);
    TDLSQLiteMetadata* GetCurrentMetadata() const { return FCurrentMetadata; }
    void SetCurrentMetadata(TDLSQLiteMetadata* value);

    /// Raises for anything but one SELECT, and the diagram stays as it was.
    Q_INVOKABLE void LoadIntoSQLBuilder(QObject* Sender, const QString& SQL);
    Q_INVOKABLE void MetadataAfterRefresh(QObject* Sender);

private:
    void QueueReload();
    void ReloadIfPending();
    void BuilderChange(QObject* sender);
    void UpdateSQL();
    void CompletePopupMenu(QObject* sender);

    TZentQueryBuilder* FQueryBuilder;
    TDLSQLiteMetadata* FCurrentMetadata = nullptr;
    TEndWatch FMetadataEnd;
    QString FSQL;
    QString FLayout;
    bool FReloadPending = false;
    TUxGuideNotify FMetrics;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
