#include "lumbra/shell/log/LogViewModel.h"

#include "lumbra/shell/log/CallStack.h"
#include "platform/data/FieldClasses.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

#include <unistd.h>

namespace {

constexpr qint64 MostRows = 20'000;
constexpr qsizetype KeptCharacters = 10'000;
constexpr qsizetype ShownCharacters = 300;
constexpr int RefreshDelayMs = 100;
/// They lead from the connection's event to the log itself.
constexpr int OwnFrames = 6;

class TMomentField : public TDateTimeField {
protected:
    QString FormatValue(const QVariant& value, TTextForm) const override
    {
        return FormatDateTime("yyyy-mm-dd hh:mm:ss.zzz", VarToDateTime(value));
    }
};

class TDeltaField : public TDateTimeField {
protected:
    QString FormatValue(const QVariant& value, TTextForm) const override
    {
        const TDateTime delta = VarToDateTime(value);
        return (delta >= 1 ? Localize("%d days ", qint64(delta)) : QString()) + FormatDateTime("hh:mm:ss.zzz", delta);
    }
};

class TStatementField : public TMemoField {
protected:
    QString FormatValue(const QVariant& value, TTextForm form) const override
    {
        return form == TTextForm::Display ? value.toString().left(ShownCharacters) : value.toString();
    }
};

/// A record holds only addresses; their names are looked up for whoever reads it.
class TStackField : public TMemoField {
protected:
    QVariant FromRecordValue(QVariant value) const override { return DescribeCallStack(value.toString()); }
    QString FormatValue(const QVariant& value, TTextForm form) const override
    {
        const QString stack = DescribeCallStack(value.toString());
        return form == TTextForm::Display ? CompactStack(stack) : stack;
    }
};

QString Shortened(const QString& sql)
{
    return sql.size() > KeptCharacters ? sql.first(KeptCharacters) + "(...)" : sql;
}

QVariant UnlessAbsent(qint64 number)
{
    return number >= 0 ? QVariant(number) : QVariant();
}

} // namespace

TLumbraLogViewModel::TLumbraLogViewModel()
{
    SetTitle(Localize("Log"));
    CreateFields();
    FDataSet.Open();
    FRefreshTimer.SetInterval(RefreshDelayMs);
    FRefreshTimer.SetOnTimer({this, &TLumbraLogViewModel::ShowNewRows});
}

void TLumbraLogViewModel::CreateFields()
{
    const auto add = [this](std::unique_ptr<TField> field, const char* name, const char* label) -> TField& {
        field->SetFieldName(name);
        field->SetDisplayLabel(Localize(label));
        return FDataSet.GetFields().Add(std::move(field));
    };
    add(std::make_unique<TIntegerField>(), "ID", "ID");
    add(std::make_unique<TMomentField>(), "DateTime", "Date/Time");
    add(std::make_unique<TDeltaField>(), "Delta", "Delta");
    add(std::make_unique<TIntegerField>(), "TotalTime", "Total Time");
    add(std::make_unique<TStringField>(), "Alias", "Database").SetSize(100);
    add(std::make_unique<TStatementField>(), "SQL", "SQL");
    add(std::make_unique<TIntegerField>(), "ErrorCode", "Error Code");
    add(std::make_unique<TIntegerField>(), "ThreadID", "Thread ID");
    add(std::make_unique<TStackField>(), "Stack", "Stack");
    FDataSet.CreateDataSet();
}

void TLumbraLogViewModel::SetMetadataList(TMetadataList* value)
{
    if (FMetadataList == value)
        return;
    if (FMetadataList) {
        FMetadataList->RemoveObserver(FObserver);
        for (const TDLSQLiteMetadata* metadata : *FMetadataList)
            Hook(*metadata, vnRemoved);
    }
    FMetadataList = value;
    if (FMetadataList) {
        FMetadataList->AddObserver(FObserver);
        for (const TDLSQLiteMetadata* metadata : *FMetadataList)
            Hook(*metadata, vnAdded);
    }
}

void TLumbraLogViewModel::DatabasesNotify(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnAdded || action == vnRemoved || action == vnExtracted)
        Hook(*CheckedCast<TDLSQLiteMetadata>(item), action);
}

void TLumbraLogViewModel::Hook(const TDLSQLiteMetadata& metadata, TZentCollectionNotification action)
{
    TDLSQLiteDatabase* database = metadata.GetDatabase();
    if (!database)
        return;
    const bool logged = action == vnAdded;
    database->AfterPrepare = logged ? TSQLAfterEvent(this, &TLumbraLogViewModel::DatabaseAfterPrepare) : nullptr;
    database->OnProfile = logged ? TProfileEvent(this, &TLumbraLogViewModel::DatabaseOnProfile) : nullptr;
}

void TLumbraLogViewModel::DatabaseOnProfile(QObject* Sender, const QString& SQL, quint64 Time)
{
    Add(Sender, SQL, gettid(), -1, qint64(Time / 1'000'000));
}

void TLumbraLogViewModel::DatabaseAfterPrepare(QObject* Sender, const QString& SQL, int ErrorCode)
{
    // The connection is about to say why the statement failed, and a mistake in the log must not hide that.
    if (ErrorCode != SQLITE_OK)
        Guard([&] { Add(Sender, SQL, gettid(), ErrorCode, -1); });
}

void TLumbraLogViewModel::Add(QObject* sender, const QString& sql, qint64 threadID, int errorCode, qint64 time)
{
    const TDateTime now = Now();
    if (++FLastID == 1)
        FFirstTime = now;
    if (!FGridsWaiting)
        FGridsWaiting.emplace(FDataSet);
    FRefreshTimer.Restart();

    const auto* database = qobject_cast<const TDLSQLiteDatabase*>(sender);
    FDataSet.AppendRecord({FLastID, VarFrom(now), VarFrom(TDateTime(now - FFirstTime)), UnlessAbsent(time),
                           database ? QVariant(database->GetAliasName()) : QVariant(), Shortened(sql),
                           UnlessAbsent(errorCode), threadID, CaptureCallStack(OwnFrames)});
    if (FDataSet.GetRecordCount() >= MostRows)
        DeleteRowsUpTo(FLastID - MostRows / 2);
}

/// By their numbers: the user may have sorted the rows.
void TLumbraLogViewModel::DeleteRowsUpTo(qint64 lastID)
{
    const TControlsDisabled quietly(FDataSet);
    const TField& id = FDataSet.FieldByName("ID");
    for (FDataSet.First(); !FDataSet.Eof() && !FDataSet.IsEmpty();) {
        if (id.GetAsLargeInt() <= lastID)
            FDataSet.Delete();
        else
            FDataSet.Next();
    }
}

void TLumbraLogViewModel::ShowNewRows(QObject*)
{
    FRefreshTimer.SetEnabled(false);
    FGridsWaiting.reset();
    FDataSet.Last();
}

void TLumbraLogViewModel::Clear(QObject*)
{
    DeleteRowsUpTo(std::exchange(FLastID, 0));
}
