#pragma once

#include "lumbra/sqlite/dataset/DataLink.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/StringList.h"

/// Any SQL text as a dataset. Its parameters are named as the text writes them, ":id" for one; those without
/// a value of their own take that of the master's field of the same name. The values count as they are at
/// opening. A filter goes into the text where that cannot change its meaning.
class TDLQuery : public TDLSQLDataSet {
    Q_OBJECT
    Q_PROPERTY(TStringList* SQL READ GetSQL WRITE SetSQL)
    Q_PROPERTY(TDataSource* DataSource READ GetDataSource WRITE SetDataSource)
    Q_PROPERTY(bool ParamCheck READ GetParamCheck WRITE SetParamCheck)
public:
    explicit TDLQuery(QObject* owner = nullptr);
    ~TDLQuery() override;

    /// Changing the lines closes the query and forgets its parameters.
    TStringList* GetSQL() { return &FSQL; }
    void SetSQL(const TStringList* lines) { FSQL.Assign(*lines); }
    void SetSQLText(const QString& text);

    /// They are created from the text when there are none yet.
    TParams& GetParams();
    /// Names, types and values.
    void SetParams(const TParams& params) { FParams = params; }
    int GetParamCount() { return GetParams().GetCount(); }
    TParam& ParamByName(const QString& name) { return GetParams().ParamByName(name); }
    /// Only kept for callers: parameters are created from the text whatever it says.
    bool GetParamCheck() const { return FParamCheck; }
    void SetParamCheck(bool value) { FParamCheck = value; }

    TDataSource* GetDataSource() const override { return FDataLink.GetDataSource(); }
    void SetDataSource(TDataSource* source) { FDataLink.SetDataSource(source); }

    /// The text is one query, so that opening it once more does no harm. Runs nothing.
    bool CanReopen();
    /// Runs every statement without opening, and without parameters.
    void ExecSQL();

protected:
    void Initialize() override;
    void BindStatement(TSQLHandle& handle) override;

private:
    void QueryChanged(QObject* sender);
    void CheckParams();

    TStringList FSQL;
    /// The text as it was given: lines would not keep the kind of a line break inside a literal.
    QString FText;
    TParams FParams;
    TParams FOpenParams;
    TDLDataLink FDataLink{*this};
    bool FParamCheck = true;
};
