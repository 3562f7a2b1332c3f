#include "lumbra/schema/design/Editors.h"

#include "lumbra/schema/design/Blanks.h"
#include "lumbra/schema/items/SQLText.h"

#include <QScopedValueRollback>

namespace {

QStringList ScriptLines(const QStringList& statements)
{
    QStringList lines;
    for (const QString& statement : statements)
        lines.append(ScriptLine(statement));
    return lines;
}

QStringList FirstPart(const TDesignChange& change)
{
    QStringList lines = ScriptLines(change.Statements);
    if (change.Copy)
        lines.append("-- Prompt for column mapping and then copy data from old table" + CrLf);
    return lines;
}

QStringList WholeScript(const TDesignChange& change)
{
    return FirstPart(change) + ScriptLines(change.StatementsAfterCopy);
}

TSQLiteVirtualTableEditor::TSplitSQL Split(const TDesignChange& change)
{
    return {FirstPart(change), ScriptLines(change.StatementsAfterCopy),
            change.Copy ? QuoteName(change.Copy->Source) : QString()};
}

QString ScriptText(const QStringList& lines)
{
    return TStringList(lines).GetText();
}

template <class Object>
TDesignChange CheckAndPlan(TDesignChange (*plan)(const Object*, const Object&), const QObject* source,
                           const QObject& dest)
{
    CheckNoBlanks(CheckedCast<const Object>(source), *CheckedCast<const Object>(&dest));
    return plan(CheckedCast<const Object>(source), *CheckedCast<const Object>(&dest));
}

template <class Table>
TDesignChange PlanRenameOf(const Table& table, const QString& name, const TSQLiteBaseEditor& editor)
{
    const std::unique_ptr<Table> design = CloneObject(&table);
    design->SetTableName(QuoteName(table.Stored->Name.Schema, name));
    return editor.Plan(&table, *design);
}

} // namespace

TDesignChange PlanRename(const TMetadataBaseItem& table, const QString& name)
{
    if (const auto* virtualTable = qobject_cast<const TSQLiteVirtualTableInfo*>(&table))
        return PlanRenameOf(*virtualTable, name, TSQLiteVirtualTableEditor());
    return PlanRenameOf(*CheckedCast<const TSQLiteTableInfo>(&table), name, TSQLiteTableEditor());
}

TSQLiteBaseEditor::TSQLiteBaseEditor(TClass itemClass, QString sourcePropertyName, QString destPropertyName)
    : FItemClass(itemClass), FSourcePropertyName(std::move(sourcePropertyName)),
      FDestPropertyName(std::move(destPropertyName))
{}

QStringList TSQLiteBaseEditor::GetSQL() const
{
    return GetDest() ? WholeScript(Plan(GetSource(), *GetDest())) : QStringList();
}

void TSQLiteBaseEditor::CheckClass(const QObject* item) const
{
    if (item && !ClassOf(item).InheritsFrom(FItemClass))
        throw EInvalidCast();
}

void TSQLiteBaseEditor::SetSource(QObject* value)
{
    CheckClass(value);
    if (value == GetSource())
        return;
    FSource.Watch(value, [this] { ScheduleRefresh(); });
    NotifyPropertyChanged(FSourcePropertyName);
    ScheduleRefresh();
}

void TSQLiteBaseEditor::SetDest(QObject* value)
{
    CheckClass(value);
    ScheduleRefresh();
    if (value == GetDest())
        return;
    const TPropertyChangedEvent observer(this, &TSQLiteBaseEditor::DestPropertyChanged);
    if (auto* former = static_cast<TCloneableItem*>(GetDest()))
        former->RemoveObserver(observer);
    FDest.Watch(value, [this] { ScheduleRefresh(); });
    if (value)
        static_cast<TCloneableItem*>(value)->AddObserver(observer);
    NotifyPropertyChanged(FDestPropertyName);
    // At once: a modified design locks the window, and a fresh clone must not do that even for a moment.
    if (FModified && value && SameObjectProperties(GetSource(), value))
        SetModified(false);
}

/// Not only GeneratedSQL: a column may be replaced by a new one that reads the same, and Cancel empties the script.
void TSQLiteBaseEditor::DestPropertyChanged(QObject*, const QString&)
{
    if (!FRefreshing)
        ScheduleRefresh();
}

void TSQLiteBaseEditor::ScheduleRefresh()
{
    FAsync->DoLater({this, &TSQLiteBaseEditor::RefreshScript}, toIfNotQueued);
}

void TSQLiteBaseEditor::RefreshScript()
{
    if (!GetDest())
        return SetModified(false);
    {
        const QScopedValueRollback refreshing(FRefreshing, true);
        TDesignChange change;
        QString script;
        try {
            change = Plan(GetSource(), *GetDest());
            script = ScriptText(WholeScript(change));
        } catch (const Exception& failure) {
            script = "-- " + SplitLines(failure.Message()).join(CrLf + "-- ") + CrLf;
        }
        ShowParts(change);
        CheckedCast<TDesignable>(GetDest())->SetChangeScript(script);
    }
    SetModified(!SameObjectProperties(GetSource(), GetDest()));
}

TDesignChange TSQLiteTableEditor::Plan(const QObject* source, const QObject& dest) const
{
    return CheckAndPlan(PlanTableChange, source, dest);
}

TDesignChange TSQLiteViewEditor::Plan(const QObject* source, const QObject& dest) const
{
    return CheckAndPlan(PlanViewChange, source, dest);
}

TDesignChange TSQLiteVirtualTableEditor::Plan(const QObject* source, const QObject& dest) const
{
    return CheckAndPlan(PlanVirtualTableChange, source, dest);
}

TSQLiteVirtualTableEditor::TSplitSQL TSQLiteVirtualTableEditor::GetSplitSQL() const
{
    return GetDest() ? Split(Plan(GetSource(), *GetDest())) : TSplitSQL();
}

void TSQLiteVirtualTableEditor::ShowParts(const TDesignChange& change)
{
    const TSplitSQL split = Split(change);
    TSQLiteVirtualTableInfo& dest = *GetDestTableInfo();
    dest.SetChangeScript1(ScriptText(split.Part1));
    dest.SetChangeScript2(ScriptText(split.Part2));
    dest.SetOldTableName(split.SourceTableName);
}
