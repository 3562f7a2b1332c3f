#pragma once

// What the designers show of each class of schema item: the rows of its editor and the columns of its list.

#include "lumbra/ui/objecteditor/ObjectViewModel.h"

/// Whether the view models that are built from now on have rows for the names of constraints. Main thread only.
bool& ShowConstraintNamesFlag();

/// The base of the view models below, with the forms in which they write down their rows.
/// A caption labels the row and titles the column; all are passed in English.
class TSQLiteViewModel : public TObjectViewModel {
protected:
    /// A designer has Apply and Cancel, the dialog of one of its items OK and Cancel.
    enum class TRole { Designer, Dialog };

    TSQLiteViewModel(TClass sourceClass, const char* title, TRole role);

    /// The rows that follow stand there.
    void BeginPage(const char* page, const char* group = "");
    template <class Descriptor = TProperty>
    Descriptor& AddRow(const char* name, const char* caption, const QString& attributes = {})
    {
        return Add<Descriptor>(name, attributes, Captions(caption));
    }
    TPickListProperty& AddChoice(const char* name, const char* caption, const QStringList& items = {QString()});
    /// The caption is a phrase of SQL, which is not translated.
    static void KeepInEnglish(TProperty& row, const char* caption);

    void AddRecNo();
    void AddConstraintName(const char* name = "ConstraintName", const char* caption = "Constraint Name");
    void AddListPage(const char* name, const char* page);
    void AddChangeScriptPage();
    void AddForeignKeyClauses();

private:
    TAttributes Captions(const char* caption) const;

    const char* FPage = "General";
    const char* FGroup = "";
};

/// The designer of tables.
class TSQLiteTableInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteTableInfoViewModel();
};

/// The designer of views.
class TSQLiteViewInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteViewInfoViewModel();
};

/// The designer of virtual tables.
class TSQLiteVirtualTableInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteVirtualTableInfoViewModel();
};

/// A column.
class TSQLiteFieldInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteFieldInfoViewModel();
};

/// A CHECK of a table.
class TSQLiteCheckConstraintInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteCheckConstraintInfoViewModel();
};

/// A foreign key that is declared on one column.
class TSQLiteColumnForeignKeyInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteColumnForeignKeyInfoViewModel();
};

/// A foreign key of a table. Its list shows the keys as texts, its dialog lets them be chosen.
class TSQLiteForeignKeyInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteForeignKeyInfoViewModel();
};

/// An index.
class TSQLiteIndexInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteIndexInfoViewModel();
};

/// An entry of an index or of a unique constraint.
class TSQLiteIndexFieldInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteIndexFieldInfoViewModel();

protected:
    TSQLiteIndexFieldInfoViewModel(TClass sourceClass, const char* title);
};

/// An entry of the primary key.
class TSQLitePrimaryKeyFieldInfoViewModel : public TSQLiteIndexFieldInfoViewModel {
public:
    TSQLitePrimaryKeyFieldInfoViewModel();
};

/// A trigger.
class TSQLiteTriggerInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteTriggerInfoViewModel();
};

/// A UNIQUE that stands behind the columns.
class TSQLiteUniqueConstraintInfoViewModel : public TSQLiteViewModel {
public:
    TSQLiteUniqueConstraintInfoViewModel();
};

/// Comes after StartObjectEditor.
void RegisterItemViewModels(TStartup& startup);
