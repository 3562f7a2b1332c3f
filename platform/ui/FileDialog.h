#pragma once

#include <QFileDialog>
#include <QUrl>

/// Every dialog for files and folders is one of these, because it opens none of the files that it lists. On Linux a
/// process loses all its locks on a file when it closes any descriptor of it, and the next program that leaves an
/// SQLite database then deletes the journal that this one still writes to. Desktops' own dialogs look into the files.
/// Like those it offers the memory sticks, disks and network folders that are mounted.
class TFileDialog : public QFileDialog {
    Q_OBJECT

public:
    /// Without a folder, or with one that doesn't answer, it begins where the last one ended.
    explicit TFileDialog(const QString& title, const QString& folder = {});
    ~TFileDialog() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class TPreparation;
    TFileDialog(const QString& title, const QString& folder, const TPreparation&);

    static inline QString FLastFolder;
    QList<QUrl> FMountedFolders;
};
