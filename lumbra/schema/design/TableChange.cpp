#include "lumbra/schema/design/Planning.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/items/TableComments.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Localize.h"

#include <QSet>

namespace {

const QString TemporaryColumnPrefix = QStringLiteral("_lumbra_temp_column_");

/// The properties that make up the text of CREATE TABLE, apart from the name.
const QStringList DefinitionProperties = {"WithoutRowID",
                                          "Fields",
                                          "PrimaryKeyColumns",
                                          "PrimaryKeyConstraintName",
                                          "PrimaryKeyConflictClause",
                                          "ForeignKeys",
                                          "UniqueConstraints",
                                          "CheckConstraints"};

/// Names of columns, which SQLite compares without case.
class TNameSet {
public:
    TNameSet() = default;
    explicit TNameSet(const QStringList& names)
    {
        for (const QString& name : names)
            Add(name);
    }

    void Add(const QString& name) { FNames.insert(LowerCase(name)); }
    bool Contains(const QString& name) const { return FNames.contains(LowerCase(name)); }

private:
    QSet<QString> FNames;
};

/// Empty when the table has no row id, or columns have taken all its names.
QString RowIDAlias(const TSQLiteTableInfo& table)
{
    const TNameSet columns(table.GetFieldNames());
    for (const char* alias : {"rowid", "_rowid_", "oid"}) {
        if (!table.GetWithoutRowID() && !columns.Contains(alias))
            return alias;
    }
    return {};
}

bool HasConflictClause(const TSQLiteTableInfo& table)
{
    QString clauses = table.GetPrimaryKeyConflictClause();
    for (const TSQLiteFieldInfo* field : table.SQLiteFields())
        clauses += field->GetNotNullConflictClause() + field->GetUniqueConflictClause();
    for (const TSQLiteUniqueConstraintInfo* unique : *table.GetUniqueConstraints())
        clauses += unique->GetConflictClause();
    return !clauses.isEmpty();
}

/// SQLite would only say that there is a syntax error near ")".
void CheckNothingIsEmpty(const TSQLiteTableInfo& table)
{
    for (const TSQLiteIndexInfo* index : table.SQLiteIndexes()) {
        if (index->GetIndexFields()->Count() == 0)
            throw EDesignRefused(
                Localize("The index %s would have no columns. Give it one, or delete it.", index->GetIndexName()));
    }
    for (int number = 1; const TSQLiteUniqueConstraintInfo* unique : *table.GetUniqueConstraints()) {
        const QString name = unique->GetConstraintName();
        if (unique->GetFields()->Count() == 0)
            throw EDesignRefused(Localize("The unique constraint %s would have no columns. Give it one, or delete it.",
                                          name.isEmpty() ? QString::number(number) : QuoteNameIfNeeded(name)));
        ++number;
    }
    for (const TSQLiteTriggerInfo* trigger : table.SQLiteTriggers()) {
        if (SameText(trigger->GetDatabaseEvent(), u"UPDATE OF") && trigger->GetColumns()->IsEmpty())
            throw EDesignRefused(Localize("The trigger %s would have no columns behind UPDATE OF. Give it one, or "
                                          "delete it.",
                                          trigger->GetTriggerName()));
    }
}

QList<TTypedDefault> TypedDefaults(const TSQLiteTableInfo& table)
{
    QList<TTypedDefault> defaults;
    for (const TSQLiteFieldInfo* field : table.SQLiteFields()) {
        if (!field->GetDefaultValue().isEmpty())
            defaults.append({field->GetFieldName(), field->GetDefaultValue()});
    }
    return defaults;
}

/// None for a column without that kind of constraint.
using TClauseOf = std::optional<QString> (*)(const TSQLiteTableInfo&, const TSQLiteFieldInfo&);

std::optional<QString> NotNullClause(const TSQLiteTableInfo&, const TSQLiteFieldInfo& field)
{
    return field.GetNotNull() ? std::optional(field.GetNotNullConflictClause()) : std::nullopt;
}

std::optional<QString> KeyClause(const TSQLiteTableInfo& table, const TSQLiteFieldInfo& field)
{
    if (field.GetPKDisplay() && !table.UniquesBeforePrimaryKey)
        return table.GetPrimaryKeyConflictClause();
    return field.GetUnique() ? std::optional(field.GetUniqueConflictClause()) : std::nullopt;
}

/// Of two constraints that a row breaks, the order of their columns decides whose conflict clause applies.
void CheckConflictOrder(const TSQLiteTableInfo& source, const TSQLiteTableInfo& built, TClauseOf clauseOf)
{
    struct TPassed {
        QString Name;
        qsizetype StoredPlace;
    };
    const QStringList storedNames = source.GetFieldNames();
    QHash<QString, TPassed> lastStoredByClause;
    for (const TSQLiteFieldInfo* field : built.SQLiteFields()) {
        const std::optional<QString> clause = clauseOf(built, *field);
        if (!clause || !field->StoredName)
            continue;
        const TPassed column{*field->StoredName, storedNames.indexOf(*field->StoredName)};
        const QString kind = clause->isEmpty() ? "ABORT" : UpperCase(*clause);
        for (const auto [otherKind, other] : lastStoredByClause.asKeyValueRange()) {
            if (otherKind != kind && other.StoredPlace > column.StoredPlace)
                throw EDesignRefused(
                    Localize("The columns %s and %s must keep their order, because it decides which of "
                             "their conflict clauses applies.",
                             QuoteNameIfNeeded(column.Name), QuoteNameIfNeeded(other.Name)));
        }
        if (column.StoredPlace >= lastStoredByClause.value(kind).StoredPlace)
            lastStoredByClause.insert(kind, column);
    }
}

/// Puts what `rewrite` answers in place of each check, indexed expression and condition of a partial index.
void RewriteExpressions(const TSQLiteTableInfo& table, const std::function<QString(const QString&)>& rewrite)
{
    for (TSQLiteCheckConstraintInfo* check : *table.GetCheckConstraints())
        check->SetExpression(rewrite(check->GetExpression()));
    for (TSQLiteIndexInfo* index : table.SQLiteIndexes()) {
        index->SetWhere(rewrite(index->GetWhere()));
        for (TSQLiteIndexFieldInfo* entry : ItemsAs<TSQLiteIndexFieldInfo>(index->GetIndexFields()))
            entry->SetExpression(rewrite(entry->GetExpression()));
    }
}

/// Works out the change of one table. `FBuilt` is the design as it is built before any rename: under the table's
/// former name, and each stored column under its stored name, for that is how all untouched texts know them.
class TTablePlanner {
public:
    TTablePlanner(const TSQLiteTableInfo* source, const TSQLiteTableInfo& design)
        : FSource(source), FDesign(design), FChange(BeginChange(source, design)), FBuilt(CloneObject(&design)),
          FUsedNames(design.GetFieldNames() + (source ? source->GetFieldNames() : QStringList()))
    {
        const QString& name = source ? FChange.Former->Name.Name : FChange.Name.Name;
        FBuilt->SetTableName(QuoteName(FChange.Name.Schema, name));
        FBuilt->SetIsTemporary(IsTempSchema(FChange.Name.Schema));
        KeepTriggersWithObject(FChange, FBuilt->GetTriggers());
        if (source) {
            RestoreStoredNames();
            AdaptExpressions();
            FChange.KeptTriggers = FindKeptTriggers(source->GetTriggers(), FBuilt->GetTriggers());
        }
    }

    TDesignChange Plan()
    {
        FChange.BuildsTable = ChangesDefinition() || Differs(FSource, *FBuilt, {"Indexes", "Triggers"});
        QStringList renames = RenameColumns();
        if (FChange.BuildsTable || !renames.isEmpty())
            CheckComplete(FSource);
        if (FChange.BuildsTable) {
            CheckDesign();
            FChange.Defaults = TypedDefaults(FDesign);
        }
        if (FSource)
            renames += RenameStatements(*FSource, FChange);
        FChange.Statements = FChange.BuildsTable ? RebuildScript(renames) : RenameScript(FChange.Name.Schema, renames);
        return FChange;
    }

private:
    struct TRename {
        QString From;
        QString To;
    };

    void CheckDesign() const
    {
        CheckNothingIsEmpty(*FBuilt);
        if (FSource && HasConflictClause(*FBuilt)) {
            CheckConflictOrder(*FSource, *FBuilt, NotNullClause);
            CheckConflictOrder(*FSource, *FBuilt, KeyClause);
        }
    }

    QString FreeColumnName()
    {
        for (int number = 1;; ++number) {
            const QString name = TemporaryColumnPrefix + QString::number(number);
            if (!FUsedNames.Contains(name)) {
                FUsedNames.Add(name);
                return name;
            }
        }
    }

    /// The entries of keys and indexes follow by themselves.
    void RestoreStoredNames()
    {
        LinkStoredColumns(*FSource, *FBuilt);
        TNameSet kept;
        for (const TSQLiteFieldInfo* field : FBuilt->SQLiteFields()) {
            if (field->StoredName)
                kept.Add(*field->StoredName);
        }
        for (TSQLiteFieldInfo* field : FBuilt->SQLiteFields()) {
            const QString designed = field->GetFieldName();
            const QString built = field->StoredName.value_or(designed);
            field->SetFieldName(!field->StoredName && kept.Contains(designed) ? FreeColumnName() : built);
            if (field->GetFieldName() != designed)
                FRenames.append({field->GetFieldName(), designed});
            if (built != designed)
                FChange.RenamedColumns.insert(built, designed);
        }
    }

    /// An expression that the user left alone speaks of the stored names, one that was written now of the new ones.
    void AdaptExpressions()
    {
        QSet<QString> untouched;
        RewriteExpressions(*CloneObject(FSource), [&](const QString& text) { return *untouched.insert(text); });
        QHash<QString, QString> builtNames;
        for (const TRename& rename : std::as_const(FRenames))
            builtNames.insert(LowerCase(rename.To), rename.From);
        const TNameSet stored(FSource->GetFieldNames());
        const TNameSet built(FBuilt->GetFieldNames());

        RewriteExpressions(*FBuilt, [&](const QString& text) {
            return ReplaceColumnNames(text, [&](const QString& name) -> std::optional<QString> {
                if (!untouched.contains(text) && builtNames.contains(LowerCase(name)))
                    return QuoteName(builtNames.value(LowerCase(name)));
                if (untouched.contains(text) && !stored.Contains(name) && built.Contains(name))
                    throw EDesignRefused(Localize("The new column %s would change the meaning of this expression, "
                                                  "where its name stands for something else: %s",
                                                  QuoteNameIfNeeded(name), text));
                // In double quotes, SQLite would take the name of a column that is gone for a text.
                if (stored.Contains(name) && !built.Contains(name))
                    return QuoteWithPair(name, "``");
                return std::nullopt;
            });
        });
    }

    bool ChangesDefinition() const
    {
        const auto isNew = [](const TBaseFieldInfo* field) { return !field->StoredName; };
        return Differs(FSource, *FBuilt, DefinitionProperties) || ChangesSchema(FChange) ||
               FBuilt->GetFields()->FindFirst(isNew) || FBuilt->GetFieldNames() != FSource->GetFieldNames();
    }

    /// A column whose name another one wants steps aside first.
    QStringList RenameColumns()
    {
        TNameSet wanted;
        for (const TRename& rename : std::as_const(FRenames)) {
            if (!SameText(rename.From, rename.To))
                wanted.Add(rename.To);
        }
        QStringList aside;
        QStringList renames;
        for (TRename rename : std::as_const(FRenames)) {
            if (wanted.Contains(rename.From)) {
                const QString between = FreeColumnName();
                aside.append(GenerateRenameColumnSQL(FBuilt->GetTableName(), rename.From, between));
                rename.From = between;
            }
            renames.append(GenerateRenameColumnSQL(FBuilt->GetTableName(), rename.From, rename.To));
        }
        return aside + renames;
    }

    QStringList RebuildScript(const QStringList& renames)
    {
        const QString& schema = FChange.Name.Schema;
        QStringList script{LegacyAlterTableSQL(schema, TSwitch::On), ForeignKeysSQL(schema, TSwitch::Off),
                           GenerateSavepointSQL(DesignSavepoint)};
        script += FSource ? ReplaceTable() : QStringList{CreateTable()};
        script += CreateIndexes();

        QStringList afterRenames;
        for (int index = 0; index < FBuilt->GetTriggers()->Count(); ++index) {
            const TSQLiteTriggerInfo& trigger = *FBuilt->SQLiteTriggers().at(index);
            const bool precedesRenames = renames.isEmpty() || SpeaksOfStoredNames(trigger);
            if (precedesRenames ? !afterRenames.isEmpty() : !FChange.TriggersToRepeat.isEmpty())
                FChange.TriggersToRepeat += UnquoteIdentifier(trigger.GetTriggerName());
            if (precedesRenames)
                script += CreateTrigger(trigger);
            else
                afterRenames += CreateTriggerAsDesigned(index);
        }
        if (!renames.isEmpty())
            script << LegacyAlterTableSQL(schema, TSwitch::Off) << renames << afterRenames;
        return script << GenerateReleaseSQL(DesignSavepoint) << ForeignKeysSQL(schema, TSwitch::On)
                      << LegacyAlterTableSQL(schema, TSwitch::Off);
    }

    /// A change of indexes or triggers must not cost the table its spelling, and no change its comments.
    QString CreateTable() const
    {
        return ChangesDefinition()
                   ? WithStoredComments(GenerateSQLiteCreateTableSQL(*FBuilt), FSource ? FSource->GetSQL() : QString())
                   : InSchema(FSource->GetSQL(), FChange.Name.Schema);
    }

    QStringList ReplaceTable() const
    {
        QStringList script;
        for (const TBaseIndexInfo* index : *FSource->GetIndexes())
            script += GenerateDropIndexSQL(*FSource, *index);
        for (const TBaseTriggerInfo* trigger : *FSource->GetTriggers())
            script += GenerateDropTriggerSQL(*FSource, *trigger);
        const TQualifiedName old = FreeTableName(*FSource, FChange.Former->Name.Schema);
        script << GenerateRenameTableSQL(*FSource, QuoteName(old)) << CreateTable();
        if (HasAutoincrement(*FSource) && HasAutoincrement(*FBuilt))
            script += CarryOverCounter(old);
        if (const TColumnMappings mapping = MapColumns(); !mapping.isEmpty())
            script += GenerateCopyDataSQL(QuoteName(old), FBuilt->GetTableName(), mapping,
                                          HasConflictClause(*FBuilt) ? TOnConflict::Abort : TOnConflict::AsDeclared);
        return script << GenerateDropTableByNameSQL(old.Schema, old.Name);
    }

    /// The copy alone would set it to the highest id that is left, and the ids of deleted rows would come back.
    QString CarryOverCounter(const TQualifiedName& old) const
    {
        return Format("INSERT INTO %s(name, seq) SELECT %s, seq FROM %s WHERE name = %s",
                      QuoteName(FChange.Name.Schema, "sqlite_sequence"), QuotedStr(FChange.Former->Name.Name),
                      QuoteName(old.Schema, "sqlite_sequence"), QuotedStr(old.Name));
    }

    /// The row id comes first: where an INTEGER PRIMARY KEY is filled too, SQLite takes the later of the two.
    TColumnMappings MapColumns() const
    {
        TColumnMappings mapping;
        const TColumnMapping rowID{RowIDAlias(*FSource), RowIDAlias(*FBuilt), true};
        if (!rowID.SourceField.isEmpty() && !rowID.DestField.isEmpty())
            mapping.append(rowID);
        for (const TBaseFieldInfo* field : *FBuilt->GetFields()) {
            if (field->StoredName)
                mapping.append({*field->StoredName, field->GetFieldName()});
        }
        return mapping;
    }

    /// Stored texts may name their schema, so they serve only while the table stays in it.
    const TSQLiteTableInfo* GetSourceOfTexts() const { return ChangesSchema(FChange) ? nullptr : FSource; }

    QStringList CreateIndexes() const
    {
        const TSQLiteTableInfo* source = GetSourceOfTexts();
        QStringList script;
        for (const TSQLiteIndexInfo* index : FBuilt->SQLiteIndexes()) {
            const QString stored =
                StoredStatement(*index, source ? source->GetIndexes() : nullptr, FChange.Name.Schema);
            script += stored.isEmpty() ? GenerateSQLiteCreateIndexSQL(*FBuilt, *index) : stored;
        }
        return script;
    }

    bool SpeaksOfStoredNames(const TSQLiteTriggerInfo& trigger) const
    {
        const QList<TSQLiteTriggerInfo*> stored = FSource->SQLiteTriggers();
        return std::any_of(stored.begin(), stored.end(), [&](const TSQLiteTriggerInfo* other) {
            return other->GetTriggerBody() == trigger.GetTriggerBody() &&
                   other->GetWhenExpression() == trigger.GetWhenExpression();
        });
    }

    QString CreateTrigger(const TSQLiteTriggerInfo& trigger) const
    {
        const TSQLiteTableInfo* source = GetSourceOfTexts();
        const QString stored = StoredStatement(trigger, source ? source->GetTriggers() : nullptr, FChange.Name.Schema);
        return stored.isEmpty() ? GenerateTableTriggerSQL(*FBuilt, trigger) : stored;
    }

    QString CreateTriggerAsDesigned(int index) const
    {
        const auto trigger = CloneObject(FDesign.SQLiteTriggers().at(index));
        trigger->SetIsTemporary(FBuilt->GetTriggers()->GetItems(index)->GetIsTemporary());
        return GenerateCreateTriggerSQL(QuoteName(FChange.Name), *trigger);
    }

    const TSQLiteTableInfo* FSource;
    const TSQLiteTableInfo& FDesign;
    TDesignChange FChange;
    std::unique_ptr<TSQLiteTableInfo> FBuilt;
    TNameSet FUsedNames;
    QList<TRename> FRenames;
};

} // namespace

TDesignChange PlanTableChange(const TSQLiteTableInfo* source, const TSQLiteTableInfo& design)
{
    return TTablePlanner(source, design).Plan();
}
