#pragma once

#include "lumbra/views/viewers/FieldViewer.h"
#include "lumbra/views/viewers/PictureFile.h"

class TImage;

/// Shows a value as a picture, and takes another from a file, the clipboard or an outside program.
/// A picture is stored as a blob with the very bytes that it came with; none is stored as Null.
class TfrmImageView : public TFieldViewer {
    Q_OBJECT
public:
    /// Nothing happens without a field.
    static void EditImage(TField* field);

    void LoadFromFile(const QString& fileName) override;

protected:
    bool IsModified() const override { return FModified; }
    QVariant GetValue() const override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    explicit TfrmImageView(TField& field);

    const TPicture& Picture() const;
    void CreateButtons();
    void Load();
    void Save();
    void Copy() const;
    void Paste();
    void ChangePicture(const TPicture& picture);
    void ShowPicture(const TPicture& picture);
    void FitWindow();
    void PlacePicture();

    QString FTitle;
    QWidget* FImagePanel;
    TImage* FImage;
    TZentButton* FOKButton = nullptr;
    TZentLabel* FStatusPanelSize = nullptr;
    TZentLabel* FStatusPanelFormat = nullptr;
    TZentLabel* FStatusPanelScale = nullptr;
    TPictureFile FFile;
    bool FModified = false;
};
