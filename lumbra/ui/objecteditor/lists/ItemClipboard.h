#pragma once

#include "platform/rtl/Rtti.h"

class TDLObjectDataSet;

// The items of an object dataset on the clipboard, with the values of all their fields but the record number.
// Lists whose fields have the same names share a format. Main thread only.

QString ItemClipboardFormat(const TDLObjectDataSet& dataSet);

/// `text` is what other programs get.
void CopyItems(const TDLObjectDataSet& dataSet, const QList<QObject*>& items, const QString& text);

/// New objects of the dataset's item class; their read-only fields keep the defaults. None when the clipboard lacks
/// the format. Any program can write to it, so damaged data raises EConvertError.
std::vector<std::unique_ptr<QObject>> PasteItems(const TDLObjectDataSet& dataSet);
