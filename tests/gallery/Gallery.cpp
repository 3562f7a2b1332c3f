#include "tests/gallery/Gallery.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/ImageTools.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/forms/MemoMessage.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/forms/Prompts.h"
#include "platform/ui/LookAndFeel.h"
#include "platform/ui/Pictures.h"

#include <QFormLayout>
#include <QMenuBar>

namespace {

QWidget* CreateTree()
{
    auto* tree = new TZentTreeList;
    tree->setHeaderHidden(true);
    auto* database = new QTreeWidgetItem(tree, {"shop"});
    database->setIcon(0, FindPicture("pngDatabaseConnected"));
    for (const QString kind : {"Tables", "Table", "Views", "View", "VirtualTable", "Columns", "Indexes", "Trigger"})
        (new QTreeWidgetItem(database, {kind}))->setIcon(0, FindPicture("png" + kind));
    tree->expandAll();
    tree->setCurrentItem(database->child(1));
    return tree;
}

QWidget* CreateChoices()
{
    auto* group = new TZentGroupBox("Choices");
    auto* grid = new QGridLayout(group);
    for (const int column : {0, 1, 2}) {
        const std::initializer_list<QAbstractButton*> buttons = {
            new TZentCheckBox("Check box"), new TZentRadioButton("Radio button"), new TZentButton("&Button")};
        for (int row = 0; QAbstractButton * button : buttons) {
            grid->addWidget(button, row++, column);
            button->setChecked(column == 0);
            button->setEnabled(column < 2);
        }
    }
    return group;
}

template <class Control>
Control& AddRow(QFormLayout& rows, const QString& caption)
{
    auto* control = new Control;
    rows.addRow(new TZentLabel(caption), control);
    return *control;
}

void FillControlsPage(TZentTabSheet& page)
{
    auto* panel = new TViewPanel(&page);
    FillParent(*panel);
    auto& rows = *new QFormLayout(panel);
    AddRow<TZentEdit>(rows, "Label, <b>plain</b>:").setText("An edit");
    AddRow<TZentEdit>(rows, "Disabled:").setEnabled(false);
    AddRow<TZentSpinEdit>(rows, "Spin edit:").setValue(1000);
    AddRow<TZentComboBox>(rows, "Combo box:").SetText("Typed text");
    auto& fixedList = AddRow<TZentImageComboBox>(rows, "With pictures:");
    fixedList.SetStyle(csDropDownList);
    fixedList.addItem(FindPicture("pngTable"), "orders");
    AddRow<TZentProgressBar>(rows, "Progress:").setValue(40);
    rows.addRow(CreateChoices());
    AddRow<TZentMemo>(rows, "Memo:").SetText("select *\n  from orders;");
    AddRow<TZentListBox>(rows, "List box:").addItems({"id", "name", "price"});
    auto& image = AddRow<TImage>(rows, "Image:");
    image.SetPicture(TPicture(ImageTools().LoadBitmapFromRCData("pngLogo_48")));
    image.setMinimumSize(image.sizeHint());
}

void FillPicturesPage(TZentTabSheet& page)
{
    auto* list = new TZentListBox(&page);
    list->setWrapping(true);
    list->setResizeMode(QListView::Adjust);
    for (const QString& name : PictureNames())
        new QListWidgetItem(FindPicture(name), name, list);
    FillParent(*list);
}

void AskForDatabase()
{
    const auto dialog = GetOpenDialog();
    dialog->SetTitle("New database");
    dialog->SetIsSaveDialog(true);
    dialog->SetFilter("SQLite databases|*.db;*.db3|All files|*.*");
    dialog->SetDefaultExt("db");
    dialog->SetOptions(ofOverwritePrompt);
    dialog->Execute();
}

} // namespace

QList<TSampleDialog> SampleDialogs()
{
    const QString failure = "near \"<b>\": syntax error in a statement that goes on for quite a while\n";
    const QStringList options{"Commit", "Roll back", "Cancel"};
    return {{"Warning", [] { ShowMessageDlg("Text not found", mtWarning); }},
            {"Error", [=] { ShowMessageDlg(failure.repeated(200), mtError); }},
            {"Information", [] { ShowMessageDlg("Rows:\t120\nTime:\t15 ms", mtInformation); }},
            {"Confirm", [] { ShowMessageDlg("Drop the table [orders]?", mtConfirmation, mbYes | mbNo | mbYesToAll); }},
            {"Path", [] { ShowMessageDlg("Cannot open /" + QString("long_name_").repeated(40), mtError); }},
            {"Memo", [=] { ShowMemoMessage("Check", "Result:", failure.repeated(50)); }},
            {"Option", [=] { GetOptionDialog()->GetOption("Close", "A transaction is open.", options, 0, 2); }},
            {"Text", [] { GenericTextInput("Rename table", "New name:", {}, "orders"); }},
            {"Choice",
             [] {
                 GenericTextInput("Release", "Savepoint:", {"first", "second"}, "second");
             }},
            {"File", AskForDatabase}};
}

TGalleryForm::TGalleryForm(TLookAndFeel& look) : FPages(new TZentPageControl)
{
    MakeMainForm();
    GetUxGuide().SetMainForm(this);
    SetCaption("Gallery");
    resize(900, 600);

    auto* bars = new TBarManager(*this);
    bars->SetLargeIcons(true);
    AddCommands(*bars, look);
    auto* status = new TZentStatusBar;
    for (const QString text : {"Ready!", "Record 1 of 120", "15 ms"})
        status->AddPanel()->setText(text);
    bars->setStatusBar(status);

    FillControlsPage(*FPages->AddTab("Controls"));
    FillPicturesPage(*FPages->AddTab("Pictures & names"));
    auto* splitter = new TZentSplitter;
    splitter->addWidget(CreateTree());
    splitter->addWidget(FPages);
    splitter->setSizes({200, 700});
    bars->setCentralWidget(splitter);
}

void TGalleryForm::AddCommands(TBarManager& bars, TLookAndFeel& look)
{
    bars.AddToolBar("HeaderPanel", "Header panel", 2)->addWidget(new TZentLabel("Database: shop"));
    TToolBar* toolBar = bars.AddToolBar("bar_File", "File", 1);
    QMenu* commands = bars.menuBar()->addMenu("&Commands");
    for (const QString name :
         {"FileNew", "FileOpen", "DatabaseCheck", "BeginTransaction", "Commit", "Rollback", "NewTable", "NewView",
          "NewVirtualTable", "ExecuteSQL", "StopQuery", "Cut", "Copy", "DeleteItem"}) {
        auto* action = new TAction(this);
        action->setText(name);
        action->setIcon(FindPicture("png" + name));
        action->SetEnabled(name != "StopQuery" && name != "NewView");
        toolBar->addAction(action);
        commands->addAction(action);
    }

    QMenu* dialogs = bars.menuBar()->addMenu("&Dialogs");
    for (const TSampleDialog& dialog : SampleDialogs()) {
        auto* action = new TAction(this);
        action->setText(dialog.Name);
        action->OnExecute = [dialog](QObject*) { dialog.Show(); };
        dialogs->addAction(action);
    }

    auto* looks = new TZentComboBox;
    looks->SetStyle(csDropDownList);
    looks->GetItems()->SetLines(TLookAndFeel::Names());
    looks->SetText(look.GetName());
    looks->OnChange = [looks, &look](QObject*) { look.SetName(looks->currentText()); };
    looks->SetName("Looks");
    toolBar->AddStretch();
    toolBar->addWidget(looks);
}
