#pragma once

#include "erp/tools/common/Controls.h"

class QListWidget;

/// The drives, folders and files of this machine, for choosing where a download goes. Its window owns it.
class TLocalBrowser : public QWidget {
public:
    TLocalBrowser();

    /// Ends with "/"; empty while the drives are shown.
    const QString& GetPath() const { return FLocalPath; }
    /// An empty folder stands for the drives.
    void ListarPasta(const QString& folder);
    void AtualizarLocal() { ListarPasta(FLocalPath); }
    void FocusPath() { FPath->setFocus(); }

private:
    void AddItem(const QString& name, const QString& picture, const QString& opens = {});
    void OpenTypedPath();
    void GoUp();
    void CreateFolder();

    QString FLocalPath;
    TEditField* FPath = new TEditField;
    QListWidget* FList;
};
