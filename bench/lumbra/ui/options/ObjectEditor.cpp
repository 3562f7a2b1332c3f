// What the object editor and its dataset cost over plain properties and plain widgets.

#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "bench/support/Comparison.h"
#include "lumbra/core/Startup.h"
#include "lumbra/schema/items/SQLiteParts.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/objecteditor/ObjectDataSet.h"
#include "lumbra/ui/objecteditor/Startup.h"
#include "lumbra/ui/options/SettingsViewModels.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Format.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QSpinBox>
#include <QSplitter>
#include <QTabWidget>
#include <QTableWidget>

namespace {

/// The columns of a table, in a dataset.
struct TColumns {
    explicit TColumns(qint64 count)
    {
        for (qint64 index = 0; index < count; ++index) {
            TSQLiteFieldInfo* column = Items.Add(std::make_unique<TSQLiteFieldInfo>());
            column->SetFieldName(Format("column_%d", index));
            column->SetSQLType("VARCHAR");
        }
        DataSet.SetItems(&Items);
    }

    /// Records read their objects on demand, so opening alone would measure too little.
    void OpenAndReadAll()
    {
        DataSet.Open();
        for (qint64 position = 0; position < Items.Count(); ++position)
            KeepResult(DataSet.GetStoredRecord(position));
    }

    void ReadProperties() const
    {
        for (const QObject* item : Items.Objects()) {
            for (const TPropertyInfo& property : Items.GetItemClass().Properties())
                KeepResult(property.GetValue(item));
        }
    }

    void EditMiddleRow()
    {
        DataSet.Open();
        DataSet.SetRecNo(Items.Count() / 2);
        for (int edit = 0; edit < 10'000; ++edit) {
            DataSet.Edit();
            DataSet.FieldByName("Size").SetAsInteger(edit);
            DataSet.Post();
        }
    }

    TZentObjectList<TSQLiteFieldInfo> Items;
    TDLObjectDataSet DataSet;
};

QWidget* Stacked(const QList<QWidget*>& controls)
{
    auto* panel = new QWidget;
    auto* column = new QVBoxLayout(panel);
    for (QWidget* control : controls)
        column->addWidget(control);
    return panel;
}

QWidget* PlainList(const TZentObjectListBase& list)
{
    const TPropertyInfo& shown = list.GetItemClass().Properties().back();
    auto* table = new QTableWidget(list.Count(), 2);
    for (int cell = 0; cell < 2 * list.Count(); ++cell)
        table->setItem(cell / 2, cell % 2, new QTableWidgetItem(shown.GetValue(list.GetItem(cell / 2)).toString()));
    return Stacked({table, new QPushButton("Add"), new QPushButton("Insert"), new QPushButton("Delete"),
                    new QPushButton("Modify")});
}

QWidget* PlainChoice(const TPickListProperty& choice)
{
    if (choice.EditorType != plRadioGroup) {
        auto* box = new QComboBox;
        box->addItems(choice.Items);
        return box;
    }
    QList<QWidget*> buttons;
    for (const QString& item : choice.Items)
        buttons.append(new QRadioButton(item));
    return Stacked(buttons);
}

QWidget* PlainControl(const TProperty& descriptor, const QObject& settings)
{
    const TPropertyInfo& property = ClassOf(&settings).GetProperty(descriptor.Name);
    if (const auto* choice = dynamic_cast<const TPickListProperty*>(&descriptor))
        return PlainChoice(*choice);
    switch (property.Kind()) {
    case TTypeKind::Boolean: return new QCheckBox;
    case TTypeKind::Integer: return new QSpinBox;
    case TTypeKind::String: return new QPlainTextEdit(property.GetValue(&settings).toString());
    default: break;
    }
    if (const auto* list = qobject_cast<TZentObjectListBase*>(property.GetObject(&settings)))
        return PlainList(*list);
    auto* sample = new QLabel("AaBbYyZz");
    sample->setFont(CheckedCast<TFont>(property.GetObject(&settings))->ToQFont());
    return Stacked({new QLabel("Name, 10"), new QPushButton("Modify"), sample});
}

void ShowPlainOptions(const TObjectViewModel& viewModel, const QObject& settings)
{
    QDialog form;
    auto* list = new QListWidget;
    auto* tabs = new QTabWidget;
    auto* splitter = new QSplitter;
    splitter->addWidget(list);
    splitter->addWidget(tabs);
    (new QVBoxLayout(&form))->addWidget(splitter);
    form.layout()->addWidget(
        new QDialogButtonBox(QDialogButtonBox::Reset | QDialogButtonBox::Ok | QDialogButtonBox::Cancel));

    QHash<QString, QLayout*> pages;
    QHash<QString, QFormLayout*> groups;
    for (const auto& descriptor : viewModel.Properties()) {
        const QString pageName = descriptor->GetValue("Page");
        QLayout*& page = pages[pageName];
        if (!page) {
            auto* area = new QScrollArea;
            area->setWidgetResizable(true);
            area->setWidget(Stacked({}));
            page = area->widget()->layout();
            tabs->addTab(area, pageName);
            list->addItem(pageName);
        }
        QFormLayout*& group = groups[pageName + descriptor->GetValue("Group")];
        if (!group) {
            group = new QFormLayout(new QGroupBox(descriptor->GetValue("Group")));
            page->addWidget(group->parentWidget());
        }
        group->addRow(descriptor->GetValue("Label"), PlainControl(*descriptor, settings));
    }
    form.resize(780, 540);
    form.show();
    QApplication::processEvents();
}

void ShowOptions(TLumbraSettings& settings)
{
    const std::unique_ptr<QObject> form = ObjectEditorClass().CreateFormContainer("Settings_Editor");
    ObjectEditorClass().MakeObjectView(ClassOf(&settings), form.get())->SetSource(&settings);
    static_cast<QWidget&>(*form).show();
    QApplication::processEvents();
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    TStartup startup;
    StartObjectEditor(startup);
    StartOptions(startup);
    QWidget mainForm;
    GetUxGuide().SetMainForm(&mainForm);

    TColumns many(ScaledSize(10'000));
    TColumns few(10);
    Compare({.Name = "object dataset: open and read every object",
             .Ours = [&] { many.OpenAndReadAll(); },
             .Reference = [&] { many.ReadProperties(); },
             .Prepare = [&] { many.DataSet.Close(); },
             .Rounds = 11});
    Compare({.Name = "object dataset: edit a cell, long list against short",
             .Ours = [&] { many.EditMiddleRow(); },
             .Reference = [&] { few.EditMiddleRow(); }});

    TLumbraSettings settings;
    const TLumbraSettingsViewModel viewModel;
    Compare({.Name = "options: build and show",
             .Ours = [&] { ShowOptions(settings); },
             .Reference = [&] { ShowPlainOptions(viewModel, settings); },
             .Rounds = 11});
    Compare({.Name = "options: build and show, both searching for SQLite libraries",
             .Ours = [&] { ShowOptions(settings); },
             .Reference = [&] { ShowPlainOptions(TLumbraSettingsViewModel(), settings); },
             .Rounds = 11});
}
