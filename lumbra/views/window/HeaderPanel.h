#pragma once

#include "lumbra/ui/controls/Labels.h"

/// "File: /a/b/c/d.db" as "File: .../c/d.db", with as many folders as fit. The name always stays.
QString ShortenPath(const QString& description, const QFontMetrics& metrics, int width);

/// The row of the main window that names the current database, its object, its file and the library.
/// The file gets the room that the others leave. Its parent owns it.
class THeaderPanel : public TControl<QWidget> {
    Q_OBJECT
    Q_PROPERTY(QString DatabaseLabelCaption READ GetDatabaseLabelCaption WRITE SetDatabaseLabelCaption)
    Q_PROPERTY(QString ItemLabelCaption READ GetItemLabelCaption WRITE SetItemLabelCaption)
    Q_PROPERTY(QString DriverLabelCaption READ GetDriverLabelCaption WRITE SetDriverLabelCaption)
    Q_PROPERTY(QString FileDescription READ GetFileDescription WRITE SetFileDescription)
public:
    explicit THeaderPanel(QWidget* parent);

    QString GetDatabaseLabelCaption() const { return FDatabase->text(); }
    void SetDatabaseLabelCaption(const QString& value) { FDatabase->setText(value); }
    QString GetItemLabelCaption() const { return FItem->text(); }
    void SetItemLabelCaption(const QString& value);
    QString GetDriverLabelCaption() const { return FDriver->text(); }
    void SetDriverLabelCaption(const QString& value) { FDriver->setText(value); }
    QString GetFileDescription() const { return FFile->GetHint(); }
    void SetFileDescription(const QString& value);

private:
    void FitFileLabel();

    TZentLabel* FDatabase = new TZentLabel({}, this);
    TZentLabel* FItem = new TZentLabel({}, this);
    TZentLabel* FFile = new TZentLabel({}, this);
    TZentLabel* FDriver = new TZentLabel({}, this);
};
