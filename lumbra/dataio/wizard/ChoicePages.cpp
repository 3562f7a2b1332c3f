#include "lumbra/dataio/wizard/ChoicePages.h"

#include "lumbra/dataio/ado/ConnectionEditor.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/OpenDialog.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Secrets.h"
#include "platform/rtl/Text.h"

#include <QBoxLayout>
#include <QStyle>

namespace {

using enum TWizardPage;
using enum TTransferWay;

constexpr bool On = true;
constexpr bool Off = false;

using TShownRule = bool (*)(const TWizardChoices&);
constexpr TShownRule WithObjects = [](const TWizardChoices& choices) { return choices.HasObjects(); };
constexpr TShownRule FromSQLite = [](const TWizardChoices& choices) { return choices.HasSQLiteSource(); };
template <TTransferWay Way>
constexpr TShownRule Only = [](const TWizardChoices& choices) { return choices.Way == Way; };

/// A radio button or a check box, as the end of its name says.
struct TButtonRow {
    TWizardPage Page;
    const char* Name;
    const char* Caption;
    bool Checked;
    const char* Note = nullptr;
    /// Always without a rule.
    TShownRule IsShown = nullptr;
};

// clang-format off
const TButtonRow ButtonRows[] = {
    {Action, "ExportRadioButton", "Export", On, "Export data from selected database"},
    {Action, "ImportRadioButton", "Import", Off, "Import data into selected database"},

    {Destination, "TargetSQLiteDatabaseRadioButton", "SQLite database", On, "Export data to another SQLite database"},
    {Destination, "TargetSQLScriptRadioButton", "SQL Script", Off, "Export data to SQL script"},

    {Source, "SourceSQLiteDatabaseRadioButton", "SQLite database", On, "Import data from another SQLite database"},
    {Source, "SourceSQLScriptRadioButton", "SQL Script", Off, "Import SQL script"},
    {Source, "SourceADODataSourceRadioButton", "ADO data source", Off, "Import data from ADO data source"},

    {TargetScriptEncoding, "TargetSQLScriptEncodingDefaultRadioButton", "Default ANSI code page", On},
    {TargetScriptEncoding, "TargetSQLScriptEncodingASCIIRadioButton", "ASCII", Off},
    {TargetScriptEncoding, "TargetSQLScriptEncodingUTF8RadioButton", "UTF-8", Off},
    {TargetScriptEncoding, "TargetSQLScriptEncodingUTF16leRadioButton", "UTF-16le", Off},
    {TargetScriptEncoding, "TargetSQLScriptEncodingUTF16beRadioButton", "UTF-16be", Off},
    {TargetScriptEncoding, "TargetSQLScriptEncodingWritePreambleCheckBox", "Write encoding preamble", On},

    {SourceScriptEncoding, "SourceSQLScriptEncodingDefaultRadioButton", "Default ANSI code page", On},
    {SourceScriptEncoding, "SourceSQLScriptEncodingASCIIRadioButton", "ASCII", Off},
    {SourceScriptEncoding, "SourceSQLScriptEncodingUTF8RadioButton", "UTF-8", Off},
    {SourceScriptEncoding, "SourceSQLScriptEncodingUTF16leRadioButton", "UTF-16le", Off},
    {SourceScriptEncoding, "SourceSQLScriptEncodingUTF16beRadioButton", "UTF-16be", Off},

    {Options, "OptionsEmptyDestinationCheckBox", "Empty destination objects first", Off,
     "Use this option to empty database objects that already exist.", WithObjects},
    {Options, "OptionsDropDestinationCheckBox", "Drop destination objects first", On,
     "Use this option to recreate database objects that already exist.", WithObjects},
    {Options, "OptionsUseTransactionCheckBox", "Use transaction", On,
     "Use a transaction for the data transfer and rollback if any errors occur."},
    {Options, "OptionsPrefixIndexNameCheckBox", "Prefix index name width table name", Off,
     "Use this option if index names are not unique in the source database.", Only<FromADO>},
    {Options, "OptionsPreserveRowIDCheckBox", "Preserve ROWID", On,
     "Preserve the value of ROWID when copying data between SQLite tables.", FromSQLite},
    {Options, "OptionsIncludeColumnListCheckBox", "Include column list", On,
     "Include column list when saving data to SQL INSERT statements.", Only<ToScript>},

    {ObjectTypes, "ObjectTypesTableStructureCheckBox", "Table structure", On},
    {ObjectTypes, "ObjectTypesTableDataCheckBox", "Table data", On},
    {ObjectTypes, "ObjectTypesIndexesCheckBox", "Indexes", On},
    {ObjectTypes, "ObjectTypesConstraintsCheckBox", "Constraints", On, nullptr, FromSQLite},
    {ObjectTypes, "ObjectTypesTriggersCheckBox", "Triggers", On, nullptr, FromSQLite},
    {ObjectTypes, "ObjectTypesViewsCheckBox", "Views", On, nullptr, FromSQLite},
    {ObjectTypes, "ObjectTypesDatabasePropertiesCheckBox", "Database properties", On, nullptr, FromSQLite},
};
// clang-format on

/// In the order of TScriptEncoding.
constexpr const char* EncodingNames[] = {"Default", "ASCII", "UTF8", "UTF16le", "UTF16be"};

QString EncodingButton(const char* side, TScriptEncoding encoding)
{
    return Format("%sSQLScriptEncoding%sRadioButton", side, EncodingNames[int(encoding)]);
}

QString WelcomeText()
{
    const QStringList operations{
        Localize("» Transfer data between two SQLite databases"), Localize("» Importing data from a script"),
        Localize("» Importing data from an ADO data source"), Localize("» Exporting data to a script")};
    return Localize("The Data Transfer Wizard is a powerful tool to import or export your data quickly, and it allows "
                    "you to set all the import/export options for different files visually. Currently the following "
                    "operations are supported:") +
           "\n\n\n" + operations.join("\n\n");
}

TZentLabel* AddText(QVBoxLayout& rows, const QString& text, TAlignment alignment = taLeftJustify)
{
    auto* label = new TZentLabel(text);
    label->setWordWrap(true);
    label->SetAlignment(alignment);
    rows.addWidget(label);
    return label;
}

void AddCentredLines(QVBoxLayout& rows, const QStringList& lines)
{
    rows.addStretch();
    AddText(rows, lines.join("\n\n"), taCenter);
}

std::optional<QString> BrowseForSourceFile(const QString& fileName)
{
    return ShowSQLFileDialog(*GetKeyValueSettings(), TFileDialogMode::Open, fileName);
}

std::optional<QString> ConnectionDialog(QString connectionString)
{
    return EditConnectionString(connectionString) ? std::optional(connectionString) : std::nullopt;
}

template <class Button>
QAbstractButton* CreateButton(const TButtonRow& row, const TNotifyEvent& onClick)
{
    auto* button = new Button(Localize(row.Caption));
    button->SetName(row.Name);
    button->setChecked(row.Checked);
    button->OnClick = onClick;
    QFont bold;
    bold.setBold(true);
    button->setFont(bold);
    return button;
}

} // namespace

QWidget* TChoicePages::CreatePage(TWizardPage page)
{
    auto* panel = new QWidget;
    QVBoxLayout& rows = *new QVBoxLayout(panel);
    rows.setContentsMargins({});
    rows.setSpacing(GetUxGuide().GetSpacingRelatedControlsVert());
    switch (page) {
    case Welcome: AddText(rows, WelcomeText()); break;
    case TargetDatabase:
        AddComboBox(rows, "Select the SQLite database to export to", "TargetSQLiteDatabaseComboBox");
        break;
    case SourceDatabase:
        AddComboBox(rows, "Select the SQLite database to import from", "SourceSQLiteDatabaseComboBox");
        break;
    case TargetScriptFileName:
        AddEdit(rows, "Select file name for the SQL script to export to", "TargetSQLScriptFileNameEdit",
                std::bind_front(&TChoicePages::BrowseForTargetFile, this));
        break;
    case SourceScriptFileName:
        AddEdit(rows, "Select file name for the SQL script to import from", "SourceSQLScriptFileNameEdit",
                BrowseForSourceFile);
        break;
    case SourceConnection: AddEdit(rows, "ADO connection", "SourceADOConnectionEdit", ConnectionDialog); break;
    case ReadyToStart:
        FReplacedNote = AddText(rows, {});
        FReplacedNote->SetName("ReplacedNote");
        AddCentredLines(rows, {Localize("Click Next to start the data transfer."), Localize("Click Cancel to exit."),
                               Localize("Click Back to review or change any of your settings.")});
        break;
    case Finish:
        AddCentredLines(rows, {Localize("The data transfer has ended. Click Finish to exit the wizard.")});
        break;
    default: AddButtons(page, rows);
    }
    rows.addStretch();
    if (page == Welcome)
        AddText(rows, Localize("Click Next to continue."));
    return panel;
}

void TChoicePages::AddButtons(TWizardPage page, QVBoxLayout& rows)
{
    const TNotifyEvent changed{this, [this](QObject* sender) { OnChange(sender); }};
    for (const TButtonRow& row : ButtonRows) {
        if (row.Page != page)
            continue;
        const bool isRadio = QString(row.Name).endsWith(u"RadioButton");
        QAbstractButton* button = FButtons[row.Name] =
            isRadio ? CreateButton<TZentRadioButton>(row, changed) : CreateButton<TZentCheckBox>(row, changed);
        rows.addWidget(button);
        if (!row.Note)
            continue;
        const QStyle& style = *button->style();
        const int indent =
            style.pixelMetric(QStyle::PM_IndicatorWidth) + style.pixelMetric(QStyle::PM_CheckBoxLabelSpacing);
        FNotes[row.Name] = AddText(rows, Localize(row.Note));
        FNotes[row.Name]->setContentsMargins(indent, 0, 0, GetUxGuide().GetSpacingUnrelatedControlsVert());
    }
}

void TChoicePages::AddComboBox(QVBoxLayout& rows, const char* label, const QString& name)
{
    TZentComboBox* comboBox = FComboBoxes[name] = new TZentComboBox;
    comboBox->SetName(name);
    comboBox->OnChange = {this, [this](QObject* sender) { OnChange(sender); }};
    AddText(rows, Localize(label));
    rows.addWidget(comboBox);
}

void TChoicePages::AddEdit(QVBoxLayout& rows, const char* label, const QString& name,
                           std::function<std::optional<QString>(QString)> browse)
{
    TZentEdit* edit = FEdits[name] = new TZentEdit;
    edit->SetName(name);
    edit->OnChange = {this, [this](QObject* sender) { OnChange(sender); }};
    auto* button = new TZentButton;
    button->SetCaption("...");
    button->setFixedWidth(2 * GetUxGuide().GetCommandButtonHeight());
    button->OnClick = {edit, [edit, browse = std::move(browse)](QObject*) {
                           if (const std::optional<QString> text = browse(edit->text()))
                               edit->setText(*text);
                           edit->setFocus();
                       }};
    auto* line = new QHBoxLayout;
    line->addWidget(edit, 1);
    line->addWidget(button);
    AddText(rows, Localize(label));
    rows.addLayout(line);
}

std::optional<QString> TChoicePages::BrowseForTargetFile(const QString& fileName)
{
    const std::optional<QString> chosen = ShowSQLFileDialog(*GetKeyValueSettings(), TFileDialogMode::Save, fileName);
    // The dialog has asked already.
    FConfirmedTargetFile = chosen.value_or(FConfirmedTargetFile);
    return chosen;
}

bool TChoicePages::ConfirmTargetFile()
{
    const QString fileName = ReadPartner(ToScript);
    if (fileName != FConfirmedTargetFile && !MayOverwrite(fileName))
        return false;
    FConfirmedTargetFile = fileName;
    return true;
}

bool TChoicePages::IsChecked(const QString& name) const
{
    Assert(FButtons.contains(name), "The wizard has no button " + name);
    return FButtons[name]->isChecked();
}

TTransferWay TChoicePages::ReadWay() const
{
    if (IsChecked("ExportRadioButton"))
        return IsChecked("TargetSQLiteDatabaseRadioButton") ? ToDatabase : ToScript;
    if (IsChecked("SourceSQLiteDatabaseRadioButton"))
        return FromDatabase;
    return IsChecked("SourceSQLScriptRadioButton") ? FromScript : FromADO;
}

QString TChoicePages::ReadPartner(TTransferWay way) const
{
    switch (way) {
    case ToDatabase: return FComboBoxes["TargetSQLiteDatabaseComboBox"]->currentText();
    case FromDatabase: return FComboBoxes["SourceSQLiteDatabaseComboBox"]->currentText();
    case ToScript: return FEdits["TargetSQLScriptFileNameEdit"]->text();
    case FromScript: return FEdits["SourceSQLScriptFileNameEdit"]->text();
    case FromADO: break;
    }
    return FEdits["SourceADOConnectionEdit"]->text();
}

TWizardChoices TChoicePages::Read() const
{
    TWizardChoices choices;
    choices.Way = ReadWay();
    choices.Partner = ReadPartner(choices.Way);
    for (std::size_t index = 0; index < std::size(EncodingNames); ++index) {
        if (IsChecked(EncodingButton(choices.IsExport() ? "Target" : "Source", TScriptEncoding(index))))
            choices.Encoding = TScriptEncoding(index);
    }
    choices.WritePreamble = IsChecked("TargetSQLScriptEncodingWritePreambleCheckBox");
    choices.EmptyDestination = IsChecked("OptionsEmptyDestinationCheckBox");
    choices.DropDestination = IsChecked("OptionsDropDestinationCheckBox");
    choices.UseTransaction = IsChecked("OptionsUseTransactionCheckBox");
    choices.PrefixIndexName = IsChecked("OptionsPrefixIndexNameCheckBox");
    choices.PreserveRowID = IsChecked("OptionsPreserveRowIDCheckBox");
    choices.IncludeColumnList = IsChecked("OptionsIncludeColumnListCheckBox");
    choices.IncludeDBProperties = IsChecked("ObjectTypesDatabasePropertiesCheckBox");
    choices.ObjectTypes = {.TableStructure = IsChecked("ObjectTypesTableStructureCheckBox"),
                           .TableData = IsChecked("ObjectTypesTableDataCheckBox"),
                           .Indexes = IsChecked("ObjectTypesIndexesCheckBox"),
                           .Constraints = IsChecked("ObjectTypesConstraintsCheckBox"),
                           .Triggers = IsChecked("ObjectTypesTriggersCheckBox"),
                           .Views = IsChecked("ObjectTypesViewsCheckBox")};
    return choices;
}

void TChoicePages::ShowBoxesFor(const TWizardChoices& choices)
{
    for (const TButtonRow& row : ButtonRows) {
        if (!row.IsShown)
            continue;
        FButtons[row.Name]->setVisible(row.IsShown(choices));
        if (row.Note)
            FNotes[row.Name]->setVisible(row.IsShown(choices));
    }
}

void TChoicePages::SetCurrentAlias(const QString& alias)
{
    for (const TButtonRow& row : ButtonRows) {
        if (row.Page == Action)
            FNotes[row.Name]->setText(Format("%s (%s)", Localize(row.Note), alias));
    }
}

void TChoicePages::SetOtherAliases(const QStringList& aliases)
{
    for (TZentComboBox* comboBox : std::as_const(FComboBoxes)) {
        const int index = aliases.size() == 1 ? 0 : int(aliases.indexOf(comboBox->currentText()));
        comboBox->GetItems()->SetLines(aliases);
        comboBox->setCurrentIndex(index);
        comboBox->SetText(aliases.value(index));
    }
}

void TChoicePages::SetReplacedNames(const QString& alias, const QStringList& names)
{
    constexpr qsizetype MostNames = 8;
    const QString shown = names.mid(0, MostNames).join(", ");
    const QString list = names.size() > MostNames ? Localize("%s and %d more", shown, names.size() - MostNames) : shown;
    FReplacedNote->setVisible(!names.isEmpty());
    FReplacedNote->setText(Localize("These will be replaced in %s, with all that they hold: %s", alias, list));
}

void TChoicePages::SetSourceEncoding(TScriptEncoding encoding)
{
    FButtons[EncodingButton("Source", encoding)]->setChecked(true);
}

void TChoicePages::TickUseTransaction()
{
    FButtons["OptionsUseTransactionCheckBox"]->setChecked(true);
}

QStringList TChoicePages::SaveState() const
{
    QStringList lines;
    const auto add = [&](const QWidget* control, const QString& value) {
        if (!value.isEmpty())
            lines.append(control->objectName() + u'=' + value);
    };
    for (const QAbstractButton* button : FButtons) {
        if (qobject_cast<const TZentCheckBox*>(button))
            add(button, button->isChecked() ? "-1" : "0");
        else if (button->isChecked())
            add(button, "1");
    }
    for (const TZentComboBox* comboBox : FComboBoxes)
        add(comboBox, comboBox->currentText());
    for (const TZentEdit* edit : FEdits)
        add(edit, edit->text());
    // In the same order each time, or the settings would seem to have changed.
    lines.sort();
    return lines;
}

void TChoicePages::RestoreState(const QStringList& lines)
{
    for (const QString& line : lines) {
        const QString name = line.section(u'=', 0, 0);
        const QString value = line.section(u'=', 1);
        if (QAbstractButton* button = FButtons.value(name))
            button->setChecked(qobject_cast<TZentRadioButton*>(button) ||
                               TryStrToBool(value).value_or(button->isChecked()));
        else if (TZentComboBox* comboBox = FComboBoxes.value(name))
            comboBox->SetText(value);
        // What the settings could not decrypt is of no use in an edit.
        else if (TZentEdit* edit = FEdits.value(name); edit && !TSecretProtector::IsProtected(value))
            edit->setText(value);
    }
}
