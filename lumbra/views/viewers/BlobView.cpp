#include "lumbra/views/viewers/BlobView.h"

#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/viewers/HexEditor.h"
#include "platform/data/Field.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QClipboard>
#include <QGuiApplication>

void TfrmBlobView::EditBlob(TField* field)
{
    if (field)
        TfrmBlobView(*field).ShowModal();
}

TfrmBlobView::TfrmBlobView(TField& field)
    : TFieldViewer(field, "HexEditor", "Hex Editor"), FSourceData(StoredBytes(Source(), field)),
      FHexEditor(new TZentHexEditor(this))
{
    QFont editorFont = GetUISettings()->GetEditorFont()->ToQFont();
    editorFont.setPointSizeF(fontInfo().pointSizeF());
    FHexEditor->setFont(editorFont);
    FHexEditor->ReadOnly = GetReadOnly();
    SetDataArea(*FHexEditor);
    CreateButtons();

    FStatusPanelCursor = AddStatusPanel();
    AddStatusPanel(field.GetFieldName());
    FStatusPanelSize = AddStatusPanel();
    FStatusPanelKeys = AddStatusPanel();
    FHexEditor->OnChange = {this, &TfrmBlobView::ShowBytesStatus};
    FHexEditor->OnStatusChange = {this, &TfrmBlobView::ShowCaretStatus};
    FHexEditor->SetAsBytes(FSourceData);
    resize(SizeAround(FHexEditor->sizeHint()));
}

void TfrmBlobView::CreateButtons()
{
    AddEditButton("Load", "Load from file", [this] { AskAndLoad(Localize("Load from file"), AllFilesFilter()); });
    AddButton("Save", "Save to file", [this] { Save(); });
    FCopyButton = AddButton("Copy", "Copy to clipboard", [this] { FHexEditor->Copy(); });
    TZentButton* paste = AddButton("Paste", "Paste from clipboard", [this] { FHexEditor->Paste(); });
    AddEditButton("Clear", "Clear text", [this] { FHexEditor->SetAsBytes({}); });
    AddClosingButtons();

    const auto enablePaste = [this, paste] { paste->setEnabled(FHexEditor->CanPaste()); };
    ConnectGuarded(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, enablePaste);
    enablePaste();
}

bool TfrmBlobView::IsModified() const
{
    const QByteArray& bytes = FHexEditor->GetAsBytes();
    return !bytes.isSharedWith(FSourceData) && bytes != FSourceData;
}

QVariant TfrmBlobView::GetValue() const
{
    return ValueForBytes(FHexEditor->GetAsBytes(), Source(), Field());
}

void TfrmBlobView::LoadFromFile(const QString& fileName)
{
    FHexEditor->SetAsBytes(ReadFileBytes(fileName));
}

void TfrmBlobView::Save()
{
    if (const QString fileName = AskFileToSave(Localize("Save to file"), AllFilesFilter()); !fileName.isEmpty())
        WriteFileBytes(fileName, FHexEditor->GetAsBytes());
}

void TfrmBlobView::ShowBytesStatus(QObject*)
{
    ShowModified();
    FStatusPanelSize->setText(QString::number(FHexEditor->GetAsBytes().size()) + Localize(" bytes"));
}

void TfrmBlobView::ShowCaretStatus(QObject*)
{
    FCopyButton->setEnabled(FHexEditor->CanCopy());
    FStatusPanelCursor->setText(Format("%d: %d", FHexEditor->GetCaret(), FHexEditor->GetCaretDigit()));
    FStatusPanelKeys->setText(GetReadOnly() ? Localize("Read only") : InsertModeText(FHexEditor->GetInsertMode()));
}
