#include "lumbra/schema/design/ApplyDesign.h"

#include "lumbra/schema/design/DesignChecks.h"
#include "lumbra/schema/design/MeaningCheck.h"
#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/design/StoredTriggers.h"
#include "lumbra/schema/design/VirtualTableCopy.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/DDLCache.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/model/Tables.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QRegularExpression>
#include <QVersionNumber>

namespace {

TSwitch ReadSwitch(TDLSQLiteDatabase& database, const QString& pragma)
{
    return database.GetStringValue("pragma " + pragma) == u"1" ? TSwitch::On : TSwitch::Off;
}

/// ALTER TABLE checks the whole schema first, also what has nothing to do with its table.
void ExplainFaultyObject(const Exception& failure)
{
    static const QRegularExpression faulty("^error in (view|trigger) (?!.* after rename: )(.*?): ([^\r]*)");
    if (const QRegularExpressionMatch found = faulty.match(failure.Message()); found.hasMatch())
        throw EDesignRefused(
            Localize("SQLite renames nothing while a view or a trigger is faulty, so the %s %s must be "
                     "mended or dropped first: %s",
                     found.captured(1), found.captured(2), found.captured(3)));
}

/// An older library would only say that there is a syntax error near COLUMN.
void CheckColumnsCanBeRenamed(const TDLSQLiteDatabase& database)
{
    const QString version = database.GetSQLite3Driver()->sqlite3drv_libversion();
    if (QVersionNumber::fromString(version) < QVersionNumber(3, 25))
        throw EDesignRefused(
            Localize("Renaming a column needs SQLite 3.25 or later; the library in use is %s.", version));
}

/// One attempt to apply a change.
/// Everything that it compares is read inside its transaction, so no other program can come in between.
class TDesignRun {
public:
    TDesignRun(TDLSQLiteDatabase& database, const TDesignChange& change)
        : FDatabase(database), FChange(change), FInUsersTransaction(database.GetInTransaction()),
          FForeignKeys(ReadSwitch(database, "foreign_keys")),
          FLegacyAlterTable(ReadSwitch(database, "legacy_alter_table"))
    {}

    void Run()
    {
        try {
            SetPragmas();
            // Around the script's own savepoint, so that the checks behind its RELEASE can still undo it.
            FDatabase.RunInSavepoint([this] { ChangeAndCheck(); });
        } catch (...) {
            // Should this fail too, the user hears of it after the failure that matters.
            Guard([this] { RestorePragmas(); });
            throw;
        }
        RestorePragmas();
    }

private:
    void SetPragmas()
    {
        // Inside a transaction this has no effect, and the script's own pragmas never have.
        if (FChange.BuildsTable)
            FDatabase.Execute(ForeignKeysSQL({}, TSwitch::Off));
        for (const QString& schema : FDatabase.GetDatabaseNames()) {
            const bool isFormer = FChange.Former && SameText(schema, FChange.Former->Name.Schema);
            if (isFormer || SameText(schema, FChange.Name.Schema) || IsTempSchema(schema))
                EnsureJournal(schema);
        }
    }

    /// Without a journal SQLite takes nothing back and doesn't say so, while even a design that succeeds tries things.
    /// Only an older library lets the journal be switched off.
    void EnsureJournal(const QString& schema)
    {
        if (HasJournal(schema))
            return;
        if (!FInUsersTransaction) {
            FSchemasWithoutJournal.append(schema);
            // A database in memory takes only the second.
            for (const char* mode : {"delete", "memory"}) {
                FDatabase.Execute(GeneratePragmaSQL(schema, "journal_mode", mode));
                if (HasJournal(schema))
                    return;
            }
        }
        throw EDesignRefused(Localize("While journal_mode is OFF, a design cannot be applied inside a transaction."));
    }

    bool HasJournal(const QString& schema) const
    {
        return FDatabase.GetStringValue("pragma " + QuoteName(schema) + ".journal_mode") != u"off";
    }

    void RestorePragmas()
    {
        FDatabase.Execute(ForeignKeysSQL({}, FForeignKeys));
        FDatabase.Execute(LegacyAlterTableSQL({}, FLegacyAlterTable));
        for (const QString& schema : std::as_const(FSchemasWithoutJournal))
            FDatabase.Execute(GeneratePragmaSQL(schema, "journal_mode", "off"));
    }

    void ChangeAndCheck()
    {
        FDatabase.ForgetStaleSchema();
        const TDDLInternalCache schema(FDatabase);
        const TDDLItem* former = FChange.Former ? schema.Find(FChange.Former->Name) : nullptr;
        if (FChange.Former && (!former || former->GetStoredObject() != *FChange.Former))
            throw EDesignOutdated(FChange.Former->Name);

        const QList<TQualifiedName> children =
            former ? FindChildTables(FDatabase, schema, FChange.Former->Name) : QList<TQualifiedName>();
        std::optional<TForeignKeyCheck> foreignKeys;
        if (FChange.BuildsTable) {
            CheckChildrenAreSafe(children);
            if (FForeignKeys == TSwitch::On)
                foreignKeys.emplace(FDatabase, FChange, children);
            FRefusesQuotedStrings = !former || HasNoQuotedStrings(*former);
        }
        const TDependantsCheck dependants(FDatabase, schema, FChange);
        const TMeaningCheck meaning(FDatabase, schema, FChange);
        const TFullTextCheck fullText(FDatabase, schema, FChange);
        const bool wasAnalyzed = FChange.BuildsTable && former && HasStatistics(schema, *former);

        Execute(FChange.Statements);
        if (FChange.Copy)
            CopyVirtualTable(FDatabase, *FChange.Copy);
        Execute(FChange.StatementsAfterCopy);
        RepeatTriggers();
        if (!children.isEmpty())
            ReadSchemaAnew();

        if (former && former->ItemType != TDDLItemType::View)
            CheckReferencesFollow(FDatabase, FChange, children);
        if (foreignKeys)
            foreignKeys->Verify();
        dependants.Verify();
        meaning.Verify();
        fullText.Verify();
        if (FChange.Copy)
            CheckAttachmentsAreKept(FDatabase, schema, FChange.Former->Name.Name);
        if (wasAnalyzed)
            FDatabase.Execute("ANALYZE " + QuoteName(FChange.Name));
    }

    void RepeatTriggers() const
    {
        if (FChange.TriggersToRepeat.isEmpty())
            return;
        for (const TStoredTrigger& trigger :
             TriggersNamed(ReadTriggers(FDatabase, FChange.Name), FChange.TriggersToRepeat))
            Execute({trigger.DropSQL(), trigger.CreateSQL()});
    }

    /// While it renames a table, an older library forgets those triggers of the children that spell their table's name
    /// in other capitals. Neither the checks nor the user's next statements would meet them.
    void ReadSchemaAnew() const { FDatabase.Execute("SAVEPOINT reading; ROLLBACK TO reading; RELEASE reading"); }

    /// Statistics are dropped with the indexes, and without them SQLite may choose far worse plans for the table's
    /// queries.
    bool HasStatistics(const TDDLInternalCache& schema, const TDDLItem& table) const
    {
        const TQualifiedName statistics{table.DatabaseName, "sqlite_stat1"};
        const QString query = Format("select 1 from %s where tbl = %s", QuoteName(statistics), QuotedStr(table.Name));
        return schema.Find(statistics) && !FDatabase.GetValues(query).isEmpty();
    }

    void CheckChildrenAreSafe(const QList<TQualifiedName>& children) const
    {
        if (children.isEmpty())
            return;
        // With the keys on, they would follow the old table to its temporary name and lose their rows with it.
        if (FInUsersTransaction && FForeignKeys == TSwitch::On)
            throw EDesignRefused(Localize("The current table has foreign key references and cannot be restructured "
                                          "while a transaction is in progress."));
        if (ChangesSchema(FChange))
            throw EDesignRefused(Localize("%s cannot leave its database, because %s has a foreign key to it.",
                                          DisplayName(FChange.Former->Name), DisplayName(children.front())));
    }

    /// A table that has always relied on texts in double quotes must stay open to design.
    bool HasNoQuotedStrings(const TDDLItem& table) const
    {
        const QString freeName =
            QuoteName(table.DatabaseName, FDatabase.GetUniqueTableName(table.DatabaseName, TemporaryTablePrefix));
        const TNoQuotedStrings strict(FDatabase, TNoQuotedStrings::TWhere::Definitions);
        const QList<const TDDLItem*> items = QList{&table} + table.Indexes;
        return std::all_of(items.begin(), items.end(), [&](const TDDLItem* item) {
            return !item->SQL.contains(u'"') || FDatabase.IsValidSQL("explain " + WithCreatedName(item->SQL, freeName));
        });
    }

    void Execute(const QStringList& statements) const
    {
        for (const QString& sql : statements) {
            const TSQLCommand command = TSQLiteParser::GetParser(sql)->GetSQLCommand();
            std::optional<TNoQuotedStrings> strict;
            if (FRefusesQuotedStrings && (command == scCreateTable || command == scCreateIndex))
                strict.emplace(FDatabase, TNoQuotedStrings::TWhere::Definitions);
            else if (command == scInsert) // The name of a column that is not found would fill every row.
                strict.emplace(FDatabase, TNoQuotedStrings::TWhere::Queries);
            try {
                ExecuteOne(FDatabase, sql);
            } catch (const Exception& failure) {
                ExplainFaultyObject(failure);
                if (command == scCreateTable && !IsLockFailure(failure))
                    ExplainFaultyDefault();
                throw;
            }
        }
    }

    /// SQLite would name a word of the text, in the middle of a long statement.
    void ExplainFaultyDefault() const
    {
        const QString trial =
            QuoteName(TempSchemaName, FDatabase.GetUniqueTableName(TempSchemaName, TemporaryTablePrefix));
        for (const TTypedDefault& value : FChange.Defaults) {
            if (!FDatabase.IsValidSQL("explain create table " + trial + "(c default " + DefaultValueText(value.Text) +
                                      u')'))
                throw EDesignRefused(
                    Localize("%s is no default value for the column %s. Texts need quotes, as in 'text'; "
                             "numbers are written as 1.5, dates as 2026-12-27 and calculations as "
                             "(60 * 24).",
                             value.Text, QuoteNameIfNeeded(value.Column)));
        }
    }

    TDLSQLiteDatabase& FDatabase;
    const TDesignChange& FChange;
    const bool FInUsersTransaction;
    const TSwitch FForeignKeys;
    const TSwitch FLegacyAlterTable;
    QStringList FSchemasWithoutJournal;
    bool FRefusesQuotedStrings = false;
};

} // namespace

void ApplyDesignChange(TDLSQLiteDatabase& database, const TDesignChange& change)
{
    database.CheckReady();
    if (!change.RenamedColumns.isEmpty())
        CheckColumnsCanBeRenamed(database);
    if (!change.IsEmpty())
        TDesignRun(database, change).Run();
}
