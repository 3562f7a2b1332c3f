#include "lumbra/dataio/rows/GenerateRandomData.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/dataio/rows/RandomRows.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/ui/WindowMessages.h"

#include <QBoxLayout>
#include <QElapsedTimer>
#include <QScopeGuard>

namespace {

constexpr int ProgressSteps = 1000;

/// With as much of the cause as fits into a second line of the label.
QString FailureText(const QString& cause, const QWidget& label)
{
    const QString line = label.fontMetrics().elidedText(cause.section(u'\n', 0, 0), Qt::ElideRight, label.width());
    return (Localize("Unable to generate random data.") + u'\n' + line).trimmed();
}

} // namespace

TfrmGenerateRandomData::TfrmGenerateRandomData(TDLSQLiteDatabase& database, QString tableName, qint64 recordCount)
    : TDialogForm(Localize("Generate Random Data")), FDatabase(database), FTableName(std::move(tableName)),
      FRecordCountEdit(new TZentEdit(this)), FProgressBar(new TZentProgressBar(this)),
      FProgressLabel(new TZentLabel({}, this)), FStartButton(new TZentButton(Localize("Start"), mrNone, this)),
      FCloseButton(AddButton(Localize("Close"), mrCancel))
{
    auto* countRow = new QHBoxLayout;
    countRow->addWidget(new TZentLabel(Localize("Number of records to generate") + ":"));
    countRow->addWidget(FRecordCountEdit, 1);
    Content().addLayout(countRow);
    Content().addWidget(FProgressBar);
    Content().addWidget(FProgressLabel);
    ButtonRow().insertWidget(0, FStartButton);
    setMinimumWidth(std::max(4 * FStartButton->GetOptimalWidth(), sizeHint().width()));

    FProgressBar->setMaximum(ProgressSteps);
    FCloseButton->SetCancel(true);
    FStartButton->SetDefault(true);
    FStartButton->OnClick = {this, &TfrmGenerateRandomData::StartClick};
    FRecordCountEdit->OnChange = {this, [this](QObject*) { FStartButton->setEnabled(GetRandomRecordCount() > 0); }};
    FRecordCountEdit->setText(QString::number(recordCount));
    FRecordCountEdit->selectAll();
    FRecordCountEdit->setFocus();
}

qint64 TfrmGenerateRandomData::GetRandomRecordCount() const
{
    return TryStrToInt64(FRecordCountEdit->text()).value_or(0);
}

bool TfrmGenerateRandomData::CloseQuery()
{
    FCancelled = true;
    return !FGenerating && TDialogForm::CloseQuery();
}

void TfrmGenerateRandomData::StartClick(QObject*)
{
    FCancelled = FGenerating;
    if (!FGenerating)
        GenerateRandomData(GetRandomRecordCount());
}

void TfrmGenerateRandomData::GenerateRandomData(qint64 count)
{
    const auto trace = TLogging::BeginProc("TfrmGenerateRandomData.GenerateRandomData");
    const TWaitCursor waitCursor;
    QElapsedTimer elapsed;
    elapsed.start();
    TRandomRowsResult result;
    SetGenerating(true);
    const auto finish = qScopeGuard([&] {
        SetGenerating(false);
        ShowProgress(result.Count, count);
        FProgressLabel->setText(result.Count == 0 ? FailureText(result.LastFailure, *FProgressLabel)
                                                  : FProgressLabel->text() + "  " + Localize("Time") + ": " +
                                                        Format("%d ms", elapsed.elapsed()));
        FProgressLabel->SetHint(result.LastFailure);
    });
    result = InsertRandomRows(FDatabase, FTableName, count, [&](qint64 inserted) {
        FDataModified |= inserted > 0;
        ShowProgress(inserted, count);
        ProcessWindowMessages(*this);
        return !FCancelled;
    });
    FDataModified |= result.Count > 0;
}

void TfrmGenerateRandomData::SetGenerating(bool value)
{
    FGenerating = value;
    FStartButton->SetCaption(value ? Localize("Cancel") : Localize("Start"));
    FStartButton->setFocus();
    FCloseButton->setEnabled(!value);
    FRecordCountEdit->setEnabled(!value);
}

void TfrmGenerateRandomData::ShowProgress(qint64 inserted, qint64 count)
{
    FProgressLabel->setText(Localize("Generating... %d/%d", inserted, count));
    FProgressBar->setValue(int(inserted * ProgressSteps / count));
}
