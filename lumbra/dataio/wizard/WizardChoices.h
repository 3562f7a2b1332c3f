#pragma once

// The rules of the transfer wizard, which know no window.

#include "lumbra/core/files/Encoding.h"

/// In the order in which they are walked.
enum class TWizardPage {
    Welcome,
    Action,
    Destination,
    Source,
    TargetDatabase,
    TargetScriptFileName,
    TargetScriptEncoding,
    SourceDatabase,
    SourceScriptFileName,
    SourceConnection,
    SourceScriptEncoding,
    Options,
    ObjectTypes,
    Objects,
    ReadyToStart,
    InProgress,
    Finish
};

/// The five ways through the wizard.
enum class TTransferWay { ToDatabase, ToScript, FromDatabase, FromScript, FromADO };

/// In the order of their radio buttons.
enum class TScriptEncoding { Default, ASCII, UTF8, UTF16LE, UTF16BE };

/// What the boxes of the object tree are at first.
struct TObjectTypes {
    bool TableStructure = true;
    bool TableData = true;
    bool Indexes = true;
    bool Constraints = true;
    bool Triggers = true;
    bool Views = true;
};

/// All that the user has chosen, but for the objects. A plain value.
struct TWizardChoices {
    TTransferWay Way = TTransferWay::ToDatabase;
    /// The other side: an alias, a file name or a connection string, as the way has it.
    QString Partner;
    TScriptEncoding Encoding = TScriptEncoding::Default;
    bool WritePreamble = true;
    /// The script to import holds a BEGIN.
    bool ScriptUsesTransaction = false;

    bool EmptyDestination = false;
    bool DropDestination = true;
    bool UseTransaction = true;
    bool PrefixIndexName = false;
    bool PreserveRowID = true;
    bool IncludeColumnList = true;
    bool IncludeDBProperties = true;
    TObjectTypes ObjectTypes;

    bool IsExport() const { return Way == TTransferWay::ToDatabase || Way == TTransferWay::ToScript; }
    bool HasObjects() const { return Way != TTransferWay::FromScript; }
    bool HasSQLiteSource() const { return HasObjects() && Way != TTransferWay::FromADO; }
};

bool IsPageVisible(TWizardPage page, const TWizardChoices& choices);
/// The nearest visible page in that direction; the page itself where there is none.
TWizardPage NextPage(TWizardPage page, const TWizardChoices& choices);
TWizardPage PreviousPage(TWizardPage page, const TWizardChoices& choices);
/// The page has what it asks for.
bool IsNextEnabled(TWizardPage page, const TWizardChoices& choices);

/// "Default" is UTF-8 without mark; for an import it is the file's own encoding, where that has no button.
TEncoding GetScriptEncoding(const TWizardChoices& choices);
TScriptEncoding DetectScriptEncoding(const QString& fileName);
