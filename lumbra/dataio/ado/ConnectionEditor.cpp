#include "lumbra/dataio/ado/ConnectionEditor.h"

#include "lumbra/dataio/ado/DataLinks.h"
#include "lumbra/dataio/ado/Odbc.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QFileInfo>
#include <QFormLayout>
#include <QGridLayout>

namespace {

struct TPartRow {
    const char* Caption;
    QString TConnectionParts::*Part;
};

constexpr TPartRow PartRows[] = {
    {"Server", &TConnectionParts::Server},     {"Port", &TConnectionParts::Port},
    {"Database", &TConnectionParts::Database}, {"User", &TConnectionParts::User},
    {"Password", &TConnectionParts::Password},
};

/// Asks for the parts of a connection string, and keeps the attributes that it has no row for.
class TfrmBuildConnection : public TDialogForm {
public:
    explicit TfrmBuildConnection(const QString& connectionString)
        : TDialogForm(Localize("Build connection string")), FParts(TConnectionParts::Parse(connectionString))
    {
        auto* rows = new QFormLayout;
        Content().addLayout(rows);
        FillProviders();
        rows->addRow(Localize("Driver or data source") + ":", FProviderComboBox);
        for (const auto& [caption, part] : PartRows) {
            TZentEdit* edit = FEdits.emplace_back(new TZentEdit(this));
            edit->SetName(caption + QString("Edit"));
            edit->setText(FParts.*part);
            edit->setEchoMode(part == &TConnectionParts::Password ? QLineEdit::Password : QLineEdit::Normal);
            rows->addRow(Localize(caption) + ":", edit);
        }
        AddOkAndCancel();
        setMinimumWidth(60 * GetUxGuide().GetHorzBaseUnits());
    }

    QString GetConnectionString() const
    {
        const TOdbcProvider provider = FProviders.value(FProviderComboBox->currentIndex());
        TConnectionParts parts = FParts;
        parts.DataSource = provider.DataSource;
        parts.Driver = provider.DataSource.isEmpty() ? provider.Driver : QString();
        for (qsizetype index = 0; index < FEdits.size(); ++index)
            parts.*PartRows[index].Part = FEdits[index]->text();
        parts.AddDriverDefaults(provider.Driver);
        return parts.ToString();
    }

private:
    void FillProviders()
    {
        const auto isGiven = [this](const TOdbcProvider& provider) {
            return SameText(provider.DataSource, FParts.DataSource) &&
                   (!provider.DataSource.isEmpty() || SameText(provider.Driver, FParts.Driver));
        };
        // A driver may also be given by its file.
        if (std::ranges::none_of(FProviders, isGiven) && !(FParts.Driver.isEmpty() && FParts.DataSource.isEmpty()))
            FProviders.append({FParts.Driver, FParts.DataSource});
        QStringList names;
        for (const auto& [driver, dataSource] : std::as_const(FProviders))
            names.append(dataSource.isEmpty() ? driver : Localize("Data source") + ": " + dataSource);
        FProviderComboBox->SetStyle(csDropDownList);
        FProviderComboBox->GetItems()->SetLines(names);
        const auto given = std::ranges::find_if(FProviders, isGiven);
        FProviderComboBox->setCurrentIndex(given == FProviders.end() ? 0 : int(given - FProviders.begin()));
    }

    TConnectionParts FParts;
    QList<TOdbcProvider> FProviders = GetOdbcProviders();
    TZentComboBox* FProviderComboBox = new TZentComboBox(this);
    QList<TZentEdit*> FEdits;
};

} // namespace

TfrmConnEdit::TfrmConnEdit()
    : TDialogForm(Localize("Connection string")),
      FUseDataLinkFileRadioButton(new TZentRadioButton(Localize("Use data link file"))),
      FDataLinkFileComboBox(new TZentComboBox), FBrowseButton(new TZentButton(Localize("Browse..."))),
      FUseConnectionStringRadioButton(new TZentRadioButton(Localize("Use connection string"))),
      FConnectionStringEdit(new TZentEdit), FBuildButton(new TZentButton(Localize("Build...")))
{
    const IUxGuide& guide = GetUxGuide();
    auto* group = new TZentGroupBox(Localize("Source of connection"), this);
    auto* cells = new QGridLayout(group);
    cells->setColumnMinimumWidth(0, guide.GetSpacingFromLeftEdgeOfGroupBoxHorz());
    cells->setColumnStretch(1, 1);
    const auto addChoice = [cells](int row, QWidget* radioButton, QWidget* field, QWidget* button) {
        cells->addWidget(radioButton, row, 0, 1, 3);
        cells->addWidget(field, row + 1, 1);
        cells->addWidget(button, row + 1, 2);
    };
    addChoice(0, FUseDataLinkFileRadioButton, FDataLinkFileComboBox, FBrowseButton);
    addChoice(2, FUseConnectionStringRadioButton, FConnectionStringEdit, FBuildButton);
    Content().addWidget(group);
    AddOkAndCancel();
    setMinimumWidth(85 * guide.GetHorzBaseUnits());

    FDataLinkFileComboBox->GetItems()->SetLines(GetDataLinkFiles());
    FUseConnectionStringRadioButton->setChecked(true);
    FUseDataLinkFileRadioButton->OnClick =
        FUseConnectionStringRadioButton->OnClick = {this, [this](QObject*) { UpdateControls(); }};
    FBrowseButton->OnClick = {this, [this](QObject*) {
                                  if (const QString file = PromptDataLinkFile(GetDataLinkFile());
                                      file != GetDataLinkFile())
                                      FDataLinkFileComboBox->SetText(file);
                              }};
    FBuildButton->OnClick = {
        this, [this](QObject*) { FConnectionStringEdit->setText(PromptDataSource(FConnectionStringEdit->text())); }};
}

void TfrmConnEdit::DoShow()
{
    TDialogForm::DoShow();
    UpdateControls();
}

void TfrmConnEdit::UpdateControls()
{
    const bool usesFile = FUseDataLinkFileRadioButton->isChecked();
    FDataLinkFileComboBox->setEnabled(usesFile);
    FBrowseButton->setEnabled(usesFile);
    FConnectionStringEdit->setEnabled(!usesFile);
    FBuildButton->setEnabled(!usesFile);
    usesFile ? FDataLinkFileComboBox->setFocus() : FConnectionStringEdit->setFocus();
}

QString TfrmConnEdit::GetDataLinkFile() const
{
    const QString name = FDataLinkFileComboBox->currentText();
    return name.isEmpty() || name.contains(u'/') ? name : GetDataLinksFolder() + u'/' + name;
}

QString TfrmConnEdit::Edit(const QString& connectionString)
{
    if (connectionString.startsWith(DataLinkPrefix)) {
        const QFileInfo file(connectionString.sliced(DataLinkPrefix.size()));
        FUseDataLinkFileRadioButton->setChecked(true);
        FDataLinkFileComboBox->SetText(file.path() == GetDataLinksFolder() ? file.fileName() : file.filePath());
    } else {
        FConnectionStringEdit->setText(connectionString);
    }
    if (ShowModal() != mrOk)
        return connectionString;
    if (FUseConnectionStringRadioButton->isChecked())
        return FConnectionStringEdit->text();
    return GetDataLinkFile().isEmpty() ? QString() : DataLinkPrefix + GetDataLinkFile();
}

bool EditConnectionString(QString& connectionString)
{
    const QString former = std::exchange(connectionString, TfrmConnEdit().Edit(connectionString));
    return connectionString != former;
}

QString PromptDataLinkFile(const QString& fileName)
{
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetOptions(dialog->GetOptions() | ofFileMustExist);
    dialog->SetFilter(Format("%s (*.udl)|*.udl|%s (*.*)|*.*", Localize("Data link files"), Localize("All files")));
    dialog->SetInitialDir(fileName.isEmpty() ? GetDataLinksFolder() : QFileInfo(fileName).absolutePath());
    dialog->SetFileName(fileName);
    return dialog->Execute() ? dialog->GetFileName() : fileName;
}

QString PromptDataSource(const QString& connectionString)
{
    TfrmBuildConnection form(connectionString);
    return form.ShowModal() == mrOk ? form.GetConnectionString() : connectionString;
}
