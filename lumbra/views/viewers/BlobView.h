#pragma once

#include "lumbra/views/viewers/FieldViewer.h"

class TZentHexEditor;

/// Shows and edits the bytes of a value. A text or a number stays one for as long as its new bytes fit;
/// otherwise it becomes a blob, and without any bytes Null.
class TfrmBlobView : public TFieldViewer {
    Q_OBJECT
public:
    /// Nothing happens without a field.
    static void EditBlob(TField* field);

    void LoadFromFile(const QString& fileName) override;

protected:
    bool IsModified() const override;
    QVariant GetValue() const override;

private:
    explicit TfrmBlobView(TField& field);

    void CreateButtons();
    void Save();
    void ShowBytesStatus(QObject* sender);
    void ShowCaretStatus(QObject* sender);

    QByteArray FSourceData;
    TZentHexEditor* FHexEditor;
    TZentButton* FCopyButton = nullptr;
    TZentLabel* FStatusPanelCursor = nullptr;
    TZentLabel* FStatusPanelSize = nullptr;
    TZentLabel* FStatusPanelKeys = nullptr;
};
