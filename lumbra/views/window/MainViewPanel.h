#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/shell/common/Events.h"
#include "lumbra/views/common/Popups.h"
#include "lumbra/views/tree/ObjectTree.h"
#include "lumbra/views/window/FocusTracker.h"
#include "lumbra/views/window/HeaderPanel.h"
#include "lumbra/views/window/StatusPanels.h"
#include "lumbra/views/window/TabPages.h"
#include "lumbra/views/window/ToolBars.h"

/// The content of the main window. It puts the parts together, each of which publishes its own properties, and
/// sees to the window's first show and its closing. It calls no database: all that it shows comes through bindings.
/// It ends with its form, which owns it. Main thread only.
class TLumbraMainViewPanel : public TComponent,
                             public ILumbraTextPopup,
                             public ILumbraDataPopup,
                             public ILumbraMainDataPopup {
    Q_OBJECT
    Q_INTERFACES(ILumbraTextPopup ILumbraDataPopup ILumbraMainDataPopup)
    Q_PROPERTY(TNotifyEvent AfterInitialization MEMBER AfterInitialization)
    Q_PROPERTY(TNotifyEvent AfterLoadSettings MEMBER AfterLoadSettings)
    Q_PROPERTY(TNotifyEvent OnViewClose MEMBER OnViewClose)
    Q_PROPERTY(TFileEvent OnDropFile MEMBER OnDropFile)
    Q_PROPERTY(TFileEvent OnOpenRecentDatabase MEMBER OnOpenRecentDatabase)
    Q_PROPERTY(TFileEvent OnOpenRecentSQLScript MEMBER OnOpenRecentSQLScript)
public:
    /// The form has its main menu and its tool bars already. The other arguments outlive it.
    TLumbraMainViewPanel(TForm& form, TLumbraSettings& settings, TViewFactories& views, TLookAndFeel& look);

    /// Once the window is visible: before and after it takes up the state of the last run.
    TNotifyEvent AfterInitialization, AfterLoadSettings;
    TNotifyEvent OnViewClose;
    TFileEvent OnDropFile, OnOpenRecentDatabase, OnOpenRecentSQLScript;

    THeaderPanel& Header() const { return *FHeader; }
    TObjectTree& Tree() const { return *FTree; }
    TTabPages& Pages() const { return *FPages; }
    TStatusPanels& Status() const { return *FStatus; }
    TFocusTracker& Focus() { return FFocus; }

    TPopupMenu& TreePopupMenu() const { return *FTreePopupMenu; }
    TPopupMenu& SQLTabPopupMenu() const { return *FSQLTabPopupMenu; }
    TPopupMenu& TextPopupMenu() const override { return *FTextPopupMenu; }
    TPopupMenu& DataPopupMenu() const override { return *FDataPopupMenu; }
    TPopupMenu& MainDataPopupMenu() const override { return *FMainDataPopupMenu; }

    /// For when the menus are filled.
    void RegisterRecentFileLists();

    Q_INVOKABLE void ViewModelClose(QObject* Sender);
    Q_INVOKABLE void ViewTreePanel(QObject* Sender);

private:
    TPopupMenu* CreatePopupMenu(const QString& name);
    void CreateHeader();
    void CreateCenter(TViewFactories& views);
    void ShareKeys();
    void EnterGrid(QObject* sender);
    void FormShow(QObject* sender);
    void FirstShow();
    void FormClose(QObject* sender);
    void RestoreState();
    void SaveState();

    TForm& FForm;
    TLumbraSettings& FSettings;
    TBarManager& FBars;
    TToolBars FToolBars;
    TFocusTracker FFocus{FForm};
    TPopupMenu* FTreePopupMenu = CreatePopupMenu("TreePopupMenu");
    TPopupMenu* FSQLTabPopupMenu = CreatePopupMenu("SQLTabPopupMenu");
    TPopupMenu* FTextPopupMenu = CreatePopupMenu("TextPopupMenu");
    TPopupMenu* FDataPopupMenu = CreatePopupMenu("DataPopupMenu");
    TPopupMenu* FMainDataPopupMenu = CreatePopupMenu("MainDataPopupMenu");
    TStatusPanels* FStatus = nullptr;
    THeaderPanel* FHeader = nullptr;
    TObjectTree* FTree = nullptr;
    TTabPages* FPages = nullptr;
    /// A window that is closed before that must not store its empty state.
    bool FRestored = false;
    TServiceRegistration FPopupService;
    TEndWatch FFormEnd;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
