#pragma once

#include "lumbra/ui/forms/DialogForm.h"

class TDLSQLiteDatabase;
class TZentEdit;
class TZentLabel;
class TZentProgressBar;

/// Asks for a number of rows and fills a table with that many random ones, as often as the user likes.
/// While it generates, Start is the Cancel button, and so is the close box.
class TfrmGenerateRandomData : public TDialogForm {
    Q_OBJECT
public:
    /// The connection outlives the dialog.
    TfrmGenerateRandomData(TDLSQLiteDatabase& database, QString tableName, qint64 recordCount);

    /// 0 while the edit holds no number.
    qint64 GetRandomRecordCount() const;
    bool GetDataModified() const { return FDataModified; }

protected:
    bool CloseQuery() override;

private:
    void StartClick(QObject* sender);
    void GenerateRandomData(qint64 count);
    void SetGenerating(bool value);
    void ShowProgress(qint64 inserted, qint64 count);

    TDLSQLiteDatabase& FDatabase;
    QString FTableName;
    TZentEdit* FRecordCountEdit;
    TZentProgressBar* FProgressBar;
    TZentLabel* FProgressLabel;
    TZentButton* FStartButton;
    TZentButton* FCloseButton;
    bool FGenerating = false;
    bool FCancelled = false;
    bool FDataModified = false;
};
