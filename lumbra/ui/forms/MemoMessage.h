#pragma once

#include "lumbra/ui/forms/MessageWindow.h"

class TZentLabel;
class TZentMemo;

/// A title above a read-only memo, for a message that is too long for a box. Enter and Esc both close it.
/// Main thread only.
class TfrmMemoMessage : public TMessageWindow {
    Q_OBJECT
public:
    TfrmMemoMessage(const QString& caption, const QString& title, const QString& message);

    QString GetTitle() const;
    QString GetMessage() const;

private:
    TZentLabel* FTitle;
    TZentMemo* FMessage;
};

void ShowMemoMessage(const QString& caption, const QString& title, const QString& message);
