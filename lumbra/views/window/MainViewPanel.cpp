#include "lumbra/views/window/MainViewPanel.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/shell/run/Splash.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/DragDrop.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/settings/Settings.h"
#include "lumbra/views/common/Bindings.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "lumbra/views/common/RecentFiles.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/ui/Form.h"
#include "platform/ui/Pictures.h"

namespace {

constexpr int HeaderRow = 2;
constexpr int LeastTreeWidth = 200;
constexpr int DefaultTreeWidth = 240;
constexpr QSize LeastPageSize(200, 100);
constexpr std::chrono::seconds SplashTime(1);

// These share Ctrl+C, Ctrl+V, Ctrl+X and Del, and of two enabled actions with one key Qt runs neither.
// So each belongs to the controls that it is meant for; editors know these keys by themselves.
const QList<const char*> ObjectActions{"acDeleteItem", "acCopyItem", "acPasteItem"};
const QList<const char*> RecordActions{"acDeleteSelectedRows", "acCopyRecords", "acPasteRecords"};
const QList<const char*> TextActions{"acCutText", "acCopyText", "acPasteText", "acSelectAllText", "acDeleteText"};

} // namespace

TLumbraMainViewPanel::TLumbraMainViewPanel(TForm& form, TLumbraSettings& settings, TViewFactories& views,
                                           TLookAndFeel& look)
    : TComponent(&form), FForm(form), FSettings(settings), FBars(GetBarManager(form)), FToolBars(FBars, settings, look),
      FPopupService(
          RegisterService<TLumbraMainViewPanel, ILumbraTextPopup, ILumbraDataPopup, ILumbraMainDataPopup>(this)),
      // Ahead of the controls, whose end moves the focus once more.
      FFormEnd(&form, [this] { delete this; })
{
    form.setWindowIcon(FindPicture("pngLogo"));
    BindProperties(&settings, &form, {{"ApplicationFont", "Font"}});
    BindProperties(&settings, FBars.menuBar(), {{"MenuFont", "Font"}});
    GetUxGuide().SetMainForm(&form);

    FStatus = new TStatusPanels(&FBars);
    FBars.setStatusBar(FStatus);
    CreateHeader();
    CreateCenter(views);
    ShareKeys();

    FFocus.OnEnterGrid = {this, &TLumbraMainViewPanel::EnterGrid};
    form.OnClose = {this, &TLumbraMainViewPanel::FormClose};
    form.OnShow = {this, &TLumbraMainViewPanel::FormShow};
}

TPopupMenu* TLumbraMainViewPanel::CreatePopupMenu(const QString& name)
{
    auto* menu = new TPopupMenu(&FForm);
    menu->SetName(name);
    BindProperties(&FSettings, menu, {{"MenuFont", "Font"}});
    return menu;
}

void TLumbraMainViewPanel::CreateHeader()
{
    TToolBar* bar = FBars.AddToolBar("HeaderPanel", Localize("Header panel"), HeaderRow);
    bar->SetAllowClose(false);
    FHeader = new THeaderPanel(bar);
    bar->addWidget(FHeader);
}

void TLumbraMainViewPanel::CreateCenter(TViewFactories& views)
{
    auto* splitter = new TZentSplitter(&FBars);
    FTree = new TObjectTree(splitter);
    FTree->SetWidth(DefaultTreeWidth);
    FPages = new TTabPages(views, *FSQLTabPopupMenu, splitter);
    // On a small screen a page is rather cut off than the tree squeezed, or the window pushed over the edge.
    FPages->setMinimumSize(LeastPageSize);
    splitter->SetAlign(alLeft);
    splitter->setCollapsible(0, true);
    FBars.setCentralWidget(splitter);
    FTreePopupMenu->AttachTo(*FTree);

    auto* dropTarget = new TDragDrop(this);
    dropTarget->SetDropTarget(FTree);
    dropTarget->SetAcceptDrag(true);
    dropTarget->OnDrop = {this, [this](QObject*, QPoint, const QStringList& files) {
                              for (const QString& file : files)
                                  Guard([&] { OnDropFile(this, file); });
                          }};
}

void TLumbraMainViewPanel::ShareKeys()
{
    for (const char* name : ObjectActions + RecordActions + TextActions) {
        TAction& action = FindAction(FForm, name);
        FForm.removeAction(&action);
        action.setShortcutContext(Qt::WidgetWithChildrenShortcut);
    }
    for (const char* name : ObjectActions)
        FTree->addAction(&FindAction(FForm, name));
}

void TLumbraMainViewPanel::EnterGrid(QObject* sender)
{
    auto& grid = *CheckedCast<TZentDBGrid>(sender);
    if (!grid.PopupMenu)
        grid.PopupMenu = FDataPopupMenu;
    for (const char* name : RecordActions)
        grid.addAction(&FindAction(FForm, name));
}

void TLumbraMainViewPanel::RegisterRecentFileLists()
{
    const auto raising = [this](const TFileEvent& event) {
        return TFileEvent(this, [this, &event](QObject*, const QString& fileName) { event(this, fileName); });
    };
    const TRecentFileSource databases{&FSettings, "RecentDatabases", &FindAction(FForm, "acFileOpen"),
                                      raising(OnOpenRecentDatabase)};
    const TRecentFileSource scripts{&FSettings, "RecentSQLScripts", &FindAction(FForm, "acOpenSQLScript"),
                                    raising(OnOpenRecentSQLScript)};
    RegisterRecentFileList(*FBars.menuBar(), "miFileReopen", databases);
    RegisterRecentFileList(*FTreePopupMenu, "miFileReopen", databases);
    RegisterRecentFileList(*FBars.menuBar(), "miOpenRecentSQLScript", scripts);
}

void TLumbraMainViewPanel::FormShow(QObject*)
{
    FForm.OnShow = nullptr;
    // Queued, because opening a database may ask for a key, and that needs a window to ask in.
    FAsync->DoLater({this, &TLumbraMainViewPanel::FirstShow});
}

void TLumbraMainViewPanel::FirstShow()
{
    FAsync->DoAfter({this, FreeSplash}, SplashTime);
    Guard([this] { AfterInitialization(this); });
    Guard([this] { RestoreState(); });
    AfterLoadSettings(this);
}

void TLumbraMainViewPanel::RestoreState()
{
    FTree->RestoreNodes(FSettings.GetExpandedNodes()->Lines(), FSettings.GetValues("SelectedNode"));
    if (const std::optional<qint64> width = TryStrToInt64(FSettings.GetValues("TreeWidth")))
        FTree->SetWidth(int(std::clamp<qint64>(*width, 0, FForm.width())));
    FPages->ActivatePage(TryStrToInt64(FSettings.GetValues("SelectedTab")).value_or(0));
    FRestored = true;
}

void TLumbraMainViewPanel::SaveState()
{
    FSettings.GetExpandedNodes()->SetLines(FTree->GetExpandedPaths());
    FSettings.SetValues("SelectedNode", FTree->GetFocusedPath());
    FSettings.SetValues("TreeWidth", QString::number(FTree->width()));
    FSettings.SetValues("SelectedTab", QString::number(FPages->currentIndex()));
}

/// Runs only when all questions have been answered, and the window does close.
void TLumbraMainViewPanel::FormClose(QObject*)
{
    TLogging::Log("TLumbraMainViewPanel.FormClose APPLICATION SHUTDOWN");
    if (FRestored)
        SaveState();
    OnViewClose(this);
    FreeSplash();
    SetApplicationTerminating(true);
}

void TLumbraMainViewPanel::ViewModelClose(QObject*)
{
    TLogging::Log("TLumbraMainViewPanel.ViewModelClose APPLICATION SHUTDOWN");
    FForm.close();
}

void TLumbraMainViewPanel::ViewTreePanel(QObject*)
{
    FTree->SetWidth(std::max(FTree->width(), LeastTreeWidth));
    FTree->setFocus();
}
