#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/schema/design/DesignChange.h"

/// Keeps the ChangeScript of a design, the destination, in step with its edits, by comparing it with the stored
/// object, the source. The script follows a moment later, once for any number of edits; where the design would be
/// refused, it is a comment that says why. It owns neither item, and forgets one that ends. Main thread only.
class TSQLiteBaseEditor : public TNotifyPropertyChanged {
    Q_OBJECT
    Q_PROPERTY(bool Modified READ GetModified WRITE SetModified)

public:
    /// True for a new object too.
    bool GetModified() const { return FModified; }
    void SetModified(bool value) { ChangeProperty(FModified, value, "Modified"); }

    /// The script as it would be now, one statement an entry with its terminator. Raises like Plan.
    QStringList GetSQL() const;
    /// For any two items of the editor's class; the source is null for a new object. Raises EDesignRefused.
    virtual TDesignChange Plan(const QObject* source, const QObject& dest) const = 0;

    void SetSource(QObject* value);
    void SetDest(QObject* value);

protected:
    TSQLiteBaseEditor(TClass itemClass, QString sourcePropertyName, QString destPropertyName);

    QObject* GetSource() const { return FSource.Subject(); }
    QObject* GetDest() const { return FDest.Subject(); }
    /// For what the destination keeps besides its ChangeScript.
    virtual void ShowParts(const TDesignChange& /*change*/) {}

private:
    void CheckClass(const QObject* item) const;
    void DestPropertyChanged(QObject* sender, const QString& propertyName);
    void ScheduleRefresh();
    void RefreshScript();

    TClass FItemClass;
    QString FSourcePropertyName;
    QString FDestPropertyName;
    TEndWatch FSource;
    TEndWatch FDest;
    bool FModified = false;
    bool FRefreshing = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};

/// The plan for a table or virtual table that gets another name and stays as it is. The name is a bare one.
TDesignChange PlanRename(const TMetadataBaseItem& table, const QString& name);

/// The editor of a table's design.
/// See PlanTableChange for what its script does.
class TSQLiteTableEditor : public TSQLiteBaseEditor {
    Q_OBJECT
    Q_PROPERTY(TSQLiteTableInfo* SourceTableInfo READ GetSourceTableInfo WRITE SetSource)
    Q_PROPERTY(TSQLiteTableInfo* DestTableInfo READ GetDestTableInfo WRITE SetDest)

public:
    Q_INVOKABLE TSQLiteTableEditor()
        : TSQLiteBaseEditor(TClass::Of<TSQLiteTableInfo>(), "SourceTableInfo", "DestTableInfo")
    {}

    TSQLiteTableInfo* GetSourceTableInfo() const { return static_cast<TSQLiteTableInfo*>(GetSource()); }
    TSQLiteTableInfo* GetDestTableInfo() const { return static_cast<TSQLiteTableInfo*>(GetDest()); }

    TDesignChange Plan(const QObject* source, const QObject& dest) const override;
};

/// The editor of a view's design.
/// Its script drops the view and creates it again with its triggers, also for a mere rename.
class TSQLiteViewEditor : public TSQLiteBaseEditor {
    Q_OBJECT
    Q_PROPERTY(TSQLiteViewInfo* SourceViewInfo READ GetSourceViewInfo WRITE SetSource)
    Q_PROPERTY(TSQLiteViewInfo* DestViewInfo READ GetDestViewInfo WRITE SetDest)

public:
    Q_INVOKABLE TSQLiteViewEditor() : TSQLiteBaseEditor(TClass::Of<TSQLiteViewInfo>(), "SourceViewInfo", "DestViewInfo")
    {}

    TSQLiteViewInfo* GetSourceViewInfo() const { return static_cast<TSQLiteViewInfo*>(GetSource()); }
    TSQLiteViewInfo* GetDestViewInfo() const { return static_cast<TSQLiteViewInfo*>(GetDest()); }

    TDesignChange Plan(const QObject* source, const QObject& dest) const override;
};

/// The editor of a virtual table's design.
/// Its script has a comment where the rows are copied: run by itself, it would drop them.
class TSQLiteVirtualTableEditor : public TSQLiteBaseEditor {
    Q_OBJECT
    Q_PROPERTY(TSQLiteVirtualTableInfo* SourceTableInfo READ GetSourceTableInfo WRITE SetSource)
    Q_PROPERTY(TSQLiteVirtualTableInfo* DestTableInfo READ GetDestTableInfo WRITE SetDest)

public:
    Q_INVOKABLE TSQLiteVirtualTableEditor()
        : TSQLiteBaseEditor(TClass::Of<TSQLiteVirtualTableInfo>(), "SourceTableInfo", "DestTableInfo")
    {}

    TSQLiteVirtualTableInfo* GetSourceTableInfo() const { return static_cast<TSQLiteVirtualTableInfo*>(GetSource()); }
    TSQLiteVirtualTableInfo* GetDestTableInfo() const { return static_cast<TSQLiteVirtualTableInfo*>(GetDest()); }

    struct TSplitSQL {
        QStringList Part1;
        QStringList Part2;
        /// What the former table is called between the two parts; empty when no rows are copied.
        QString SourceTableName;
    };

    /// The script before and after the rows are copied. Raises like Plan.
    TSplitSQL GetSplitSQL() const;
    TDesignChange Plan(const QObject* source, const QObject& dest) const override;

protected:
    void ShowParts(const TDesignChange& change) override;
};
