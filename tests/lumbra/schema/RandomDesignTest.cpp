#include "platform/rtl/Text.h"
#include "tests/lumbra/schema/Workbench.h"

#include <QFile>

#include <random>

// Random schemas get random designs, while the sqlite3 shell makes the same changes to a twin of the file with
// ALTER TABLE alone. Afterwards the two must hold the same rows and behave alike.
// DESIGN_SEEDS=2000 makes a long run of it.

namespace {

QString Quoted(const QString& name)
{
    return QuotedStr(name, u'"');
}

/// What the schema does with a column.
enum class TRole { Key, Parent, Unique, Checked, Indexed, Logged, Shown, Free };

struct TColumn {
    QString Name;
    TRole Role = TRole::Free;
    /// Empty for one that the design has added.
    QString StoredName = {};
};

struct TTable {
    QString Name;
    QList<TColumn> Columns;
    bool WithoutRowID = false;

    QString Of(TRole role) const
    {
        return Quoted(std::find_if(Columns.begin(), Columns.end(), [&](auto& c) { return c.Role == role; })->Name);
    }
};

class TRandomDesigns {
public:
    explicit TRandomDesigns(int seed) : FRandom(seed) {}

    void Run()
    {
        constexpr int Rounds = 4;
        TWorkbench bench(MakeSchema());
        SetIdentifierQuoteChars(Pick(2) ? "[]" : "\"\"");
        const QString twin = bench.Path("twin.db");
        ASSERT_TRUE(QFile::copy(bench.Path(), twin));
        for (int round = 0; round < Rounds && !testing::Test::HasFailure(); ++round) {
            TTable& table = FTables[Pick(FTables.size())];
            const bool breaksSomething = Edit(bench, table);
            SCOPED_TRACE(FSteps.join(u"; "));
            if (breaksSomething) {
                bench.ExpectRefusal({});
                bench.Designer().Cancel();
                continue;
            }
            ASSERT_EQ(RaisedMessage([&] { bench.Apply(); }), "(no failure)");
            const QString alterations = AlterStatements(table);
            table = FDesigned;
            EXPECT_EQ(RunShell(bench.Path(), Examination()).join(u'\n').toStdString(),
                      RunShell(twin, alterations + Examination()).join(u'\n').toStdString());
        }
        SetIdentifierQuoteChars("[]");
    }

private:
    int Pick(qsizetype count) { return int(FRandom() % count); }

    QString NewName()
    {
        const char* forms[] = {"c%1", "Col %1", "[%1]", "a\"%1", "o'%1", "x.%1", "größe%1", "%1"};
        return QString(forms[Pick(std::size(forms))]).arg(++FLastNumber);
    }

    QString MakeSchema()
    {
        QString script = "begin; create table log(entry);";
        for (int number = 0; number < 3; ++number) {
            TTable table{NewName(), {}, Pick(4) == 0};
            for (int role = 0; role <= int(TRole::Free); ++role)
                table.Columns.append({NewName(), TRole(role)});
            FTables.append(table);
            // A table may be its own parent.
            script += MakeTable(table, FTables[Pick(FTables.size())], number);
        }
        return script + "commit";
    }

    QString MakeTable(const TTable& table, const TTable& parent, int number)
    {
        const bool counts = !table.WithoutRowID && Pick(2);
        QString script = R"(
            create table @T(@Key @KeyType, @Parent references @P @PKey on delete @Action, @Unique text, @Checked,
                @Indexed collate nocase, @Logged default 'none', @Shown, @Free, unique (@Unique), check (@Checked < 50))
                @Kind;
            create index i@N on @T(@Indexed desc);
            create unique index e@N on @T(@Checked * 2) where @Indexed is not null;
            insert into @T(@Key, @Parent, @Unique, @Checked, @Indexed, @Logged, @Shown, @Free)
                values (7, 2, 'u7', 7, 'i7', 'l7', 7.5, x'07'), (5, null, 'u5', 5, 'i5', 'l5', 5.5, 'f5'),
                       (2, 1, 'u2', 2, null, 'l2', '2', null), (30, null, 'u30', 30, 'i30', 'l30', 0, 0);
            delete from @T where @Key = 30; insert into @T(@Key, @Unique, @Checked) values (1, 'u1', 1);
            create trigger g@N after update of @Logged on @T begin insert into log values (new.@Logged); end;
            create trigger h@N after delete on @P begin
                insert into log select t.@Shown from @T t where t.@Key = 5; end;
            create view v@N as select t.@Shown as shown, p.@PK as up from @T t left join @P p on p.@PK = t.@Parent;)";
        const std::pair<const char*, QString> parts[] = {
            {"@KeyType", counts    ? "integer primary key autoincrement"
                         : Pick(2) ? "integer primary key"
                                   : "primary key"},
            {"@Kind", table.WithoutRowID ? "without rowid" : ""},
            {"@Action", Pick(2) ? "cascade" : "set null"},
            {"@PKey", Pick(2) ? '(' + parent.Of(TRole::Key) + ')' : QString()},
            {"@PK", parent.Of(TRole::Key)},
            {"@Key", table.Of(TRole::Key)},
            {"@Parent", table.Of(TRole::Parent)},
            {"@Unique", table.Of(TRole::Unique)},
            {"@Checked", table.Of(TRole::Checked)},
            {"@Indexed", table.Of(TRole::Indexed)},
            {"@Logged", table.Of(TRole::Logged)},
            {"@Shown", table.Of(TRole::Shown)},
            {"@Free", table.Of(TRole::Free)},
            {"@T", Quoted(table.Name)},
            {"@P", Quoted(parent.Name)},
            {"@N", QString::number(number)}};
        for (const auto& [mark, text] : parts)
            script.replace(mark, text);
        return script;
    }

    /// True when the design has lost a column that a check, an index, a trigger or a view needs.
    bool Edit(TWorkbench& bench, TTable& table)
    {
        for (TColumn& column : table.Columns)
            column.StoredName = column.Name;
        FDesigned = table;
        FSteps = QStringList{"design " + table.Name};
        FReleasedNames.clear();
        TSQLiteTableInfo& design = bench.Design(QuoteName(table.Name));
        for (int steps = 1 + Pick(8); steps > 0; --steps) {
            if (Pick(12) == 0) {
                FSteps.append("cancel");
                bench.Designer().Cancel();
                FDesigned = table;
                FReleasedNames.clear();
            } else {
                Step(design);
            }
            if (Pick(2))
                ProcessEvents();
        }
        const auto needed = [](const TColumn& column) { return column.Role != TRole::Free; };
        return std::count_if(FDesigned.Columns.begin(), FDesigned.Columns.end(), needed) < int(TRole::Free);
    }

    void Step(TSQLiteTableInfo& design)
    {
        QList<TColumn>& columns = FDesigned.Columns;
        const int first = Pick(columns.size());
        const int second = Pick(columns.size());
        const QString name = !FReleasedNames.isEmpty() && Pick(2) ? FReleasedNames.takeLast() : NewName();
        const int action = Pick(8);
        FSteps.append(QString("%1(%2, %3, %4)").arg(action).arg(columns[first].Name, columns[second].Name, name));
        switch (action) {
        case 0:
            AddColumn(design, name, "42");
            columns.append({name});
            break;
        case 1: design.GetFields()->Remove(&AddItem<TSQLiteFieldInfo>(design.GetFields())); break;
        case 2:
            EditInDialog(Column(design, columns[first].Name), [&](auto& buffer) { buffer.SetFieldName(name); });
            FReleasedNames.append(std::exchange(columns[first].Name, name));
            break;
        case 3:
            SwapNames(design, columns[first].Name, columns[second].Name);
            std::swap(columns[first].Name, columns[second].Name);
            break;
        case 4:
            design.GetFields()->Move(first, second);
            columns.move(first, second);
            break;
        case 5:
            FDesigned.Name = Pick(3) ? NewName() : UpperCase(FDesigned.Name);
            design.SetTableName(QuoteName(FDesigned.Name));
            break;
        case 6: EditInDialog(*design.SQLiteIndexes().at(Pick(2)), [](auto&) {}); break;
        default: DeleteSomeColumn(design, first);
        }
    }

    void DeleteSomeColumn(TSQLiteTableInfo& design, int index)
    {
        const TColumn& column = FDesigned.Columns[index];
        // Keys go with their columns, which ALTER TABLE cannot imitate.
        if (column.Role == TRole::Key || column.Role == TRole::Parent)
            return;
        // A new column under the stored name of a needed one would satisfy those who need it.
        if (column.Role != TRole::Free && column.Name != column.StoredName)
            return;
        DeleteColumn(design, column.Name);
        if (column.Role == TRole::Free)
            FReleasedNames.append(column.Name);
        FDesigned.Columns.removeAt(index);
    }

    QString AlterStatements(const TTable& stored) const
    {
        const QString alter = "alter table " + Quoted(stored.Name);
        QString drops, aside, arrive;
        QStringList dropped;
        for (const TColumn& column : stored.Columns) {
            const auto survives = [&](const TColumn& other) { return other.StoredName == column.Name; };
            if (std::any_of(FDesigned.Columns.begin(), FDesigned.Columns.end(), survives))
                continue;
            drops += alter + " drop " + Quoted(column.Name) + ";\n";
            dropped.append(column.Name);
        }
        for (const TColumn& column : FDesigned.Columns) {
            const QString between = Quoted(column.StoredName + " aside");
            if (column.StoredName.isEmpty() && dropped.contains(column.Name)) {
                const QString again = Quoted(column.Name + " again");
                drops.prepend(alter + " add " + again + " default 42;\nupdate " + Quoted(stored.Name) + " set " +
                              again + " = " + Quoted(column.Name) + ";\n");
                arrive += alter + " rename " + again + " to " + Quoted(column.Name) + ";\n";
            } else if (column.StoredName.isEmpty()) {
                arrive += alter + " add " + Quoted(column.Name) + " default 42;\n";
            } else if (column.StoredName != column.Name) {
                aside += alter + " rename " + Quoted(column.StoredName) + " to " + between + ";\n";
                arrive += alter + " rename " + between + " to " + Quoted(column.Name) + ";\n";
            }
        }
        return "begin;" + drops + aside + arrive + alter + " rename to aside; alter table aside rename to " +
               Quoted(FDesigned.Name) + "; commit;\n";
    }

    /// Blind to the order of the columns and to the spelling of the definitions.
    QString Examination() const
    {
        QString script = R"(.mode quote
            pragma integrity_check; pragma foreign_key_check; pragma foreign_keys = on; begin;
            select type, name, tbl_name from sqlite_master where name not like 'sqlite_%' order by 2;
            select m.name, c.name, upper(c.type), c."notnull", c.dflt_value, c.pk
                from sqlite_master m, pragma_table_info(m.name) c where m.type = 'table' order by 1, 2;
            select m.name, k."table", k."from", k."to", k.on_delete
                from sqlite_master m, pragma_foreign_key_list(m.name) k order by 1;
            select m.name, l.origin, l."unique", l.partial, x.name, x."desc", upper(x.coll)
                from sqlite_master m, pragma_index_list(m.name) l, pragma_index_xinfo(l.name) x where x.key
                order by 1, 2, 3, 5;
        )";
        for (int number = 0; const TTable& table : FTables) {
            QStringList columns{table.WithoutRowID ? "0" : "rowid"};
            for (const TColumn& column : table.Columns)
                columns.append(Quoted(column.Name));
            // Of the four new rows only one passes the check and both unique keys; its id comes from the counter.
            script += QString(R"(
                select %2 from %1 order by %3; select * from v%8 order by 1, 2;
                savepoint trial;
                insert or ignore into %1(%4, %5, %6) values ('u7', 8, 'i'), ('n1', 60, 'i'), ('n2', 7, 'i'), ('n3', 9, 'i');
                update %1 set %7 = %5; select * from log order by 1;
                delete from %1 where %3 = 1; select %2 from %1 order by %3; select * from log order by 1;
                rollback to trial;
            )")
                          .arg(Quoted(table.Name), columns.join(u','), table.Of(TRole::Key), table.Of(TRole::Unique),
                               table.Of(TRole::Checked), table.Of(TRole::Indexed), table.Of(TRole::Logged),
                               QString::number(number++));
        }
        return script + "rollback;";
    }

    std::mt19937 FRandom;
    int FLastNumber = 0;
    QList<TTable> FTables;
    TTable FDesigned;
    QStringList FReleasedNames;
    QStringList FSteps;
};

TEST(RandomDesigns, ChangeWhatWasDesignedAndNothingElse)
{
    constexpr int ShortRun = 4;
    const int seeds = std::max(qEnvironmentVariableIntValue("DESIGN_SEEDS"), ShortRun);
    for (int seed = 1; seed <= seeds && !HasFailure(); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        TRandomDesigns(seed).Run();
    }
}

} // namespace
