#include "lumbra/dataio/wizard/WizardChoices.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"

#include <QFileInfo>

namespace {

TWizardPage NearestPage(TWizardPage page, int step, const TWizardChoices& choices)
{
    for (int index = int(page) + step; index >= 0 && index <= int(TWizardPage::Finish); index += step) {
        if (IsPageVisible(TWizardPage(index), choices))
            return TWizardPage(index);
    }
    return page;
}

TEncoding ASCIIEncoding()
{
    if (const std::optional<TEncoding> encoding = TEncoding::FromName("US-ASCII"))
        return *encoding;
    throw EConvertError(Localize("This system cannot convert the encoding %s.", "ASCII"));
}

TScriptEncoding ButtonOf(const TEncoding& encoding)
{
    if (encoding.WithMark() == TEncoding::UTF8())
        return TScriptEncoding::UTF8;
    if (encoding.WithMark() == TEncoding::UTF16LE())
        return TScriptEncoding::UTF16LE;
    return encoding.WithMark() == TEncoding::UTF16BE() ? TScriptEncoding::UTF16BE : TScriptEncoding::Default;
}

} // namespace

bool IsPageVisible(TWizardPage page, const TWizardChoices& choices)
{
    using enum TWizardPage;
    switch (page) {
    case Destination: return choices.IsExport();
    case Source: return !choices.IsExport();
    case TargetDatabase: return choices.Way == TTransferWay::ToDatabase;
    case TargetScriptFileName:
    case TargetScriptEncoding: return choices.Way == TTransferWay::ToScript;
    case SourceDatabase: return choices.Way == TTransferWay::FromDatabase;
    case SourceScriptFileName:
    case SourceScriptEncoding: return choices.Way == TTransferWay::FromScript;
    case SourceConnection: return choices.Way == TTransferWay::FromADO;
    case Options: return choices.Way != TTransferWay::FromScript || !choices.ScriptUsesTransaction;
    case ObjectTypes:
    case Objects: return choices.HasObjects();
    default: return true;
    }
}

TWizardPage NextPage(TWizardPage page, const TWizardChoices& choices)
{
    return NearestPage(page, 1, choices);
}

TWizardPage PreviousPage(TWizardPage page, const TWizardChoices& choices)
{
    // Going back must not start the transfer once more.
    return page == TWizardPage::Finish ? page : NearestPage(page, -1, choices);
}

bool IsNextEnabled(TWizardPage page, const TWizardChoices& choices)
{
    using enum TWizardPage;
    switch (page) {
    case TargetDatabase:
    case TargetScriptFileName:
    case SourceDatabase:
    case SourceConnection: return !choices.Partner.isEmpty();
    case SourceScriptFileName: return QFileInfo(choices.Partner).isFile();
    default: return true;
    }
}

TEncoding GetScriptEncoding(const TWizardChoices& choices)
{
    switch (choices.Encoding) {
    case TScriptEncoding::ASCII: return ASCIIEncoding();
    case TScriptEncoding::UTF8: return TEncoding::UTF8();
    case TScriptEncoding::UTF16LE: return TEncoding::UTF16LE();
    case TScriptEncoding::UTF16BE: return TEncoding::UTF16BE();
    case TScriptEncoding::Default: break;
    }
    if (choices.Way == TTransferWay::FromScript) {
        if (const TEncoding detected = DetectFileEncoding(choices.Partner); ButtonOf(detected) == choices.Encoding)
            return detected;
    }
    return TEncoding::UTF8().WithoutMark();
}

TScriptEncoding DetectScriptEncoding(const QString& fileName)
{
    return ButtonOf(DetectFileEncoding(fileName));
}
