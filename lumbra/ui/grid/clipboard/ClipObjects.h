#pragma once

#include "platform/rtl/Component.h"
#include "platform/rtl/StringList.h"

#include <memory>

inline const QString ObjectClipboardFormat = QStringLiteral("application/x-lumbra-objects");

/// Tables and views of one open database on the clipboard. Only their names travel: whoever pastes looks them
/// up again.
class TClipObjects : public TComponent {
    Q_OBJECT
    Q_PROPERTY(TStringList* Items READ GetItems)
    Q_PROPERTY(QString DatabaseAlias MEMBER DatabaseAlias)
public:
    Q_INVOKABLE explicit TClipObjects(QObject* owner = nullptr) : TComponent(owner) {}

    TStringList Items;
    QString DatabaseAlias;

    TStringList* GetItems() { return &Items; }
};

/// A small JSON object.
QByteArray ComponentToText(const TClipObjects& component);
/// Any program can write to the clipboard: all but a TClipObjects raises EConvertError.
std::unique_ptr<TClipObjects> TextToComponent(const QByteArray& text);

void CopyComponentToClipboard(const QString& format, const TClipObjects& component);
/// Null when the clipboard holds nothing in that format.
std::unique_ptr<TClipObjects> PasteComponentFromClipboard(const QString& format);
