#include "lumbra/dataio/wizard/ProgressPage.h"

#include "lumbra/dataio/migration/DataMigration.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/WindowMessages.h"

#include <QBoxLayout>

namespace {

constexpr int Whole = 1000;
constexpr qint64 BreathMilliseconds = 50;

} // namespace

TProgressPage::TProgressPage(QWidget* parent)
    : QWidget(parent), FLog(new TZentMemo(this)),
      FStatusLabel(new TZentLabel(Localize("Data transfer progress"), this)), FProgressBar(new TZentProgressBar(this))
{
    FLog->setReadOnly(true);
    FLog->setUndoRedoEnabled(false);
    FLog->SetWordWrap(false);
    // A long name must not widen the window.
    FStatusLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    FProgressBar->setMaximum(Whole);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(FLog, 1);
    rows->addWidget(FStatusLabel);
    rows->addWidget(FProgressBar);
}

void TProgressPage::Start()
{
    FAborted = false;
    FProgress = {};
    FLog->clear();
    UpdateControls();
    FSinceStart.start();
    FSinceBreath.invalidate();
}

void TProgressPage::Observe(TDataMigrationService& service)
{
    service.OnLog = {this, &TProgressPage::LogMessage};
    service.OnProgress = {this, &TProgressPage::ShowProgress};
    service.OnTableProgress = {this, &TProgressPage::ShowTableProgress};
    service.OnCheckAbort = {this, &TProgressPage::CheckAbort};
    service.OnTransferComplete = {this, &TProgressPage::TransferComplete};
    service.OnTransferError = {this, &TProgressPage::TransferError};
}

void TProgressPage::LogMessage(QObject*, const QString& message)
{
    FProgress.NewLines.append(message);
}

void TProgressPage::ShowProgress(QObject*, int position, int max)
{
    FProgress.Position = position;
    FProgress.Max = max;
    FProgress.Thousandths = max > 0 ? int(FProgress.Position * Whole / max) : 0;
}

void TProgressPage::ShowTableProgress(QObject*, const QString& tableName, qint64 records, qint64 total)
{
    FProgress.TableName = tableName;
    FProgress.Records = records;
    if (total >= records && total > 0 && FProgress.Max > 0)
        FProgress.Thousandths = int((Whole * FProgress.Position + Whole * records / total) / FProgress.Max);
}

void TProgressPage::CheckAbort(QObject*, bool& aborted)
{
    if (!FSinceBreath.isValid() || FSinceBreath.hasExpired(BreathMilliseconds)) {
        UpdateControls();
        ProcessWindowMessages(*window());
        FSinceBreath.start();
    }
    aborted = FAborted;
}

void TProgressPage::TransferError(QObject*, const QString& error)
{
    FProgress.NewLines += {QString(), Localize("Data transfer error") + ": " + error};
    UpdateControls();
}

void TProgressPage::TransferComplete(QObject* sender)
{
    const qint64 seconds = FSinceStart.elapsed() / 1000;
    const QString time = Format("%.2d:%.2d:%.2d", seconds / 3600, seconds / 60 % 60, seconds % 60);
    // The service knows best: a Cancel that came after its last check has stopped nothing.
    if (CheckedCast<TDataMigrationService>(sender)->GetAborted()) {
        FProgress.NewLines += {QString(), Localize("Data transfer aborted")};
    } else {
        FProgress.NewLines += {QString(), Localize("Data transfer complete"), Localize("Total time") + ": " + time};
        // An import from ODBC reports no share of its work.
        FProgress.Thousandths = Whole;
    }
    UpdateControls();
}

void TProgressPage::UpdateControls()
{
    if (!FProgress.NewLines.isEmpty()) {
        FLog->appendPlainText(std::exchange(FProgress.NewLines, {}).join(u'\n'));
        FLog->moveCursor(QTextCursor::End);
        FLog->moveCursor(QTextCursor::StartOfBlock);
    }
    FStatusLabel->setText(FProgress.TableName.isEmpty()
                              ? QString()
                              : Format("%s %s: %s: %d", Localize("Table"), FProgress.TableName,
                                       Localize("records copied"), FProgress.Records));
    FProgressBar->setValue(FProgress.Thousandths);
}
