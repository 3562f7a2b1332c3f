#include "lumbra/sqlite/dataset/Query.h"

#include "lumbra/sql/Splitter.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "platform/rtl/Localize.h"

namespace {

TStatementList SplitStatements(const QString& text)
{
    TStatementList statements = SplitSQL(text);
    statements.removeIf([](QStringView piece) { return !HoldsStatement(piece); });
    return statements;
}

} // namespace

TDLQuery::TDLQuery(QObject* owner) : TDLSQLDataSet(owner)
{
    FSQL.OnChange = {this, &TDLQuery::QueryChanged};
}

TDLQuery::~TDLQuery()
{
    Shutdown();
}

void TDLQuery::SetSQLText(const QString& text)
{
    Close();
    FSQL.SetText(text);
    FText = text;
    SetSQLStr(text);
}

void TDLQuery::QueryChanged(QObject*)
{
    Close();
    FParams.Clear();
    FText = FSQL.GetText();
    SetSQLStr(FText);
    DataEvent(dePropertyChange);
}

TParams& TDLQuery::GetParams()
{
    if (FParams.GetCount() == 0 && GetDatabase())
        FParams = GetDatabase()->CreateParams(FText);
    return FParams;
}

bool TDLQuery::CanReopen()
{
    CheckDatabase();
    const TStatementList statements = SplitStatements(FText);
    // Most pragmas take effect when they are prepared.
    return statements.size() == 1 && TStatementInfo(statements.value(0)).Command != scPragma &&
           GetDatabase()->PrepareSQL(statements.value(0))->IsQuery();
}

void TDLQuery::ExecSQL()
{
    SetSQLStr(FText);
    ExecuteAll();
}

void TDLQuery::Initialize()
{
    // Behind a UNION a WHERE would filter only the last part, behind an aggregate the wrong rows.
    const TStatementList statements = SplitStatements(FText);
    const QString select = StripTerminators(statements.value(0));
    const bool takesWhere = GetFiltered() && statements.size() == 1 && GetDatabase()->IsSimpleSelect(select);
    const QString condition = takesWhere ? GetFilterCondition(select) : QString();
    SetBuiltSQL(condition.isEmpty() ? FText : select + "\r\n WHERE " + condition, !condition.isEmpty());
    TDLSQLDataSet::Initialize();
}

void TDLQuery::BindStatement(TSQLHandle& handle)
{
    if (!GetActive()) {
        // One that stands in a later statement of the text is not known yet.
        for (const QString& name : handle.ParameterNames()) {
            if (name.isEmpty() ? FParams.GetCount() < handle.ParameterCount() : !FParams.FindParam(name))
                FParams.Add(name);
        }
        if (handle.Info().Command != scExplain)
            CheckParams();
        FOpenParams = FParams;
    }
    GetDatabase()->BindParams(handle, FOpenParams);
}

void TDLQuery::CheckParams()
{
    const TDataSet* master = FDataLink.GetDataSet();
    for (TParam& param : FParams) {
        if (param.GetBound())
            continue;
        if (!master)
            throw Exception(Localize("Required param not set: ") + param.GetName());
        const QString& name = param.GetName();
        param.SetValue(FieldToParam(master->FieldByName(name.startsWith(u':') ? name.sliced(1) : name)));
        // So that the master's next row gives the next value.
        param.SetBound(false);
    }
}
