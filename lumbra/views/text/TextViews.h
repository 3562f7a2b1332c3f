#pragma once

#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "lumbra/ui/editor/SynMemo.h"

class TZentCheckBox;

/// A tab that shows a text, and may be looked at while a design has unapplied changes.
/// Its tab owns it. Main thread only.
class TReadOnlyTextView : public TViewPanel {
    Q_OBJECT
    Q_PROPERTY(QString Text READ GetText WRITE SetText)
    Q_PROPERTY(TZentSynMemo* SynMemo READ GetSynMemo)
public:
    explicit TReadOnlyTextView(QWidget* parent);

    QString GetText() const { return FSynMemo->GetText(); }
    void SetText(const QString& value) { FSynMemo->SetText(value); }
    TZentSynMemo* GetSynMemo() const { return FSynMemo; }

private:
    TZentSynMemo* FSynMemo;
    TUxGuideNotify FMetrics;
};

/// The Schema tab: a report in plain text.
class TLumbraSchemaView : public TReadOnlyTextView {
    Q_OBJECT
public:
    using TReadOnlyTextView::TReadOnlyTextView;
};

/// The DDL tab: highlighted SQL, and below it the choice whether that is formatted.
/// The choice is remembered between runs.
class TLumbraDDLView : public TReadOnlyTextView {
    Q_OBJECT
    Q_PROPERTY(bool ShowFormatted READ GetShowFormatted WRITE SetShowFormatted)
    Q_PROPERTY(TNotifyEvent OnFormatSQLChange MEMBER OnFormatSQLChange)
public:
    explicit TLumbraDDLView(QWidget* parent);

    TNotifyEvent OnFormatSQLChange;

    bool GetShowFormatted() const;
    void SetShowFormatted(bool value);

    Q_INVOKABLE void HighlightersChange(QObject* Sender);

private:
    void FormatSQLClick(QObject* sender);

    TZentCheckBox* FFormatSQL;
};
