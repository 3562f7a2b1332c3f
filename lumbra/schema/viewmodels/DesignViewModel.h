#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/design/Editors.h"
#include "lumbra/schema/model/Metadata.h"

#include <array>

/// The designer of one kind of object. Source is the selected object if it is of that kind; the view answers it
/// with a clone as Target, or with a new item while Source is null. It owns neither, and forgets one that ends.
/// Main thread only.
class TObjectDesignViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(QObject* CurrentObject READ GetCurrentObject WRITE SetCurrentObject)
    Q_PROPERTY(TClass SourceClass READ GetSourceClass)
    Q_PROPERTY(QObject* Source READ GetSource WRITE SetSource)
    Q_PROPERTY(QObject* Target READ GetTarget WRITE SetTarget)
    Q_PROPERTY(bool Visible READ GetVisible WRITE SetVisible)
    Q_PROPERTY(TDLSQLiteMetadata* CurrentMetadata READ GetCurrentMetadata WRITE SetCurrentMetadata)
    Q_PROPERTY(bool Modified READ GetModified WRITE SetModified)
    Q_PROPERTY(TNotifyEvent OnResetTab MEMBER OnResetTab)

public:
    QObject* GetCurrentObject() const { return FCurrentObject; }
    void SetCurrentObject(QObject* value);
    TClass GetSourceClass() const { return FSourceClass; }
    QObject* GetSource() const { return FSource; }
    void SetSource(QObject* value);
    QObject* GetTarget() const { return FTarget; }
    void SetTarget(QObject* value);
    bool GetVisible() const { return FVisible; }
    void SetVisible(bool value) { ChangeProperty(FVisible, value, "Visible"); }
    /// Where a new object is created.
    TDLSQLiteMetadata* GetCurrentMetadata() const { return FCurrentMetadata; }
    void SetCurrentMetadata(TDLSQLiteMetadata* value) { ChangeProperty(FCurrentMetadata, value, "CurrentMetadata"); }
    bool GetModified() const { return FModified; }
    void SetModified(bool value) { ChangeProperty(FModified, value, "Modified"); }

    TNotifyEvent OnResetTab;

    /// Plans the change anew, whatever script is on show, and applies all of it or nothing. After a failure the
    /// design is left for another attempt; only one that is out of date is loaded anew, a moment later.
    Q_INVOKABLE void EditorApply(QObject* Sender, QObject* Source, QObject* Target);
    Q_INVOKABLE void ResetTab() { OnResetTab(this); }

protected:
    TObjectDesignViewModel(TClass sourceClass, std::unique_ptr<TSQLiteBaseEditor> editor);

private:
    void ReloadDesign();

    TClass FSourceClass;
    std::unique_ptr<TSQLiteBaseEditor> FEditor;
    QObject* FCurrentObject = nullptr;
    QObject* FSource = nullptr;
    QObject* FTarget = nullptr;
    TEndWatch FCurrentObjectEnd, FSourceEnd, FTargetEnd;
    QPointer<TDLSQLiteMetadata> FCurrentMetadata;
    bool FVisible = false;
    bool FModified = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};

/// The designer of tables.
/// Its view is chosen by this class.
class TLumbraTableDesignViewModel : public TObjectDesignViewModel {
    Q_OBJECT

public:
    Q_INVOKABLE TLumbraTableDesignViewModel()
        : TObjectDesignViewModel(TClass::Of<TSQLiteTableInfo>(), std::make_unique<TSQLiteTableEditor>())
    {}
};

/// The designer of views.
/// Its view is chosen by this class.
class TLumbraViewDesignViewModel : public TObjectDesignViewModel {
    Q_OBJECT

public:
    Q_INVOKABLE TLumbraViewDesignViewModel()
        : TObjectDesignViewModel(TClass::Of<TSQLiteViewInfo>(), std::make_unique<TSQLiteViewEditor>())
    {}
};

/// The designer of virtual tables.
/// Its view is chosen by this class.
class TLumbraVirtualTableDesignViewModel : public TObjectDesignViewModel {
    Q_OBJECT

public:
    Q_INVOKABLE TLumbraVirtualTableDesignViewModel()
        : TObjectDesignViewModel(TClass::Of<TSQLiteVirtualTableInfo>(), std::make_unique<TSQLiteVirtualTableEditor>())
    {}
};

/// The design tab: it owns the three designers and shows the one that fits SourceClass, if any.
/// That follows SourceObject; setting it while there is none begins the design of a new object. Main thread only.
class TLumbraDesignViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(QObject* SourceObject READ GetSourceObject WRITE SetSourceObject)
    Q_PROPERTY(TClass SourceClass READ GetSourceClass WRITE SetSourceClass)
    Q_PROPERTY(TLumbraTableDesignViewModel* TableDesignViewModel READ GetTableDesignViewModel)
    Q_PROPERTY(TLumbraViewDesignViewModel* ViewDesignViewModel READ GetViewDesignViewModel)
    Q_PROPERTY(TLumbraVirtualTableDesignViewModel* VirtualTableDesignViewModel READ GetVirtualTableDesignViewModel)
    Q_PROPERTY(bool Modified READ GetModified WRITE SetModified)

public:
    Q_INVOKABLE TLumbraDesignViewModel();

    QObject* GetSourceObject() const { return FSourceObject; }
    void SetSourceObject(QObject* value);
    TClass GetSourceClass() const { return FSourceClass; }
    void SetSourceClass(TClass value);
    TLumbraTableDesignViewModel* GetTableDesignViewModel() const { return FTable.get(); }
    TLumbraViewDesignViewModel* GetViewDesignViewModel() const { return FView.get(); }
    TLumbraVirtualTableDesignViewModel* GetVirtualTableDesignViewModel() const { return FVirtualTable.get(); }
    /// Of the designer that is shown.
    bool GetModified() const { return FModified; }
    void SetModified(bool value) { ChangeProperty(FModified, value, "Modified"); }

    void ResetTab();

private:
    std::array<TObjectDesignViewModel*, 3> Designers() const
    {
        return {FTable.get(), FView.get(), FVirtualTable.get()};
    }
    void DesignerChanged(QObject* sender, const QString& propertyName);

    std::unique_ptr<TLumbraTableDesignViewModel> FTable = std::make_unique<TLumbraTableDesignViewModel>();
    std::unique_ptr<TLumbraViewDesignViewModel> FView = std::make_unique<TLumbraViewDesignViewModel>();
    std::unique_ptr<TLumbraVirtualTableDesignViewModel> FVirtualTable =
        std::make_unique<TLumbraVirtualTableDesignViewModel>();
    QObject* FSourceObject = nullptr;
    TClass FSourceClass;
    bool FModified = false;
    TEndWatch FSourceObjectEnd;
};
