#pragma once

#include "lumbra/views/viewers/FieldViewer.h"

#include <QTimer>

class TZentRichEdit;

/// Shows and edits a value as text. A blob is taken for UTF-8 and stays a blob. A value whose bytes are no valid
/// text is only shown, because an edit would lose them.
class TfrmMemoView : public TFieldViewer {
    Q_OBJECT
public:
    /// Nothing happens without a field.
    static void EditText(TField* field);

    void LoadFromFile(const QString& fileName) override;

protected:
    bool focusNextPrevChild(bool next) override;
    bool IsModified() const override;
    QVariant GetValue() const override;

private:
    explicit TfrmMemoView(TField& field);

    void CreateMemo();
    void BeginLine();
    void CreateButtons();
    void CreateStatusPanels();
    void Save();
    void TextChanged();
    void ShowTextStatus();
    void ShowCaret();

    QString FSourceText;
    TZentRichEdit* FDataMemo = nullptr;
    TZentButton* FOk = nullptr;
    bool FIsLeftByTab = false;
    TZentLabel* FStatusPanelCursor = nullptr;
    TZentLabel* FStatusPanelSize = nullptr;
    QTimer FTypingPause;
};
