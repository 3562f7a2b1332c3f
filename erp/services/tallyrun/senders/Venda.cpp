#include "erp/services/tallyrun/senders/Venda.h"

#include "erp/foundation/CodeList.h"
#include "erp/services/tallyrun/senders/Keys.h"

// MOV_TIC tells whether a customer, an employee or another branch has bought.
const QString TTorvaleApiVenda::SaleColumns =
    "MOVIMENTO.*, VEN.FUN_NOM, GUI_RAZ, CDP_NOM, GUI_CTD, case MOV_TIC "
    "when 1 then (select max(CLI_RAZ) from CLIENTE where CLI_TIP = MOV_TPC and CLI_INF = MOV_INC) "
    "when 2 then (select max(FUN_NOM) from FUNCIONARIO where FUN_TIP = MOV_TPC and FUN_INF = MOV_INC) "
    "when 3 then (select max(FIL_RAZ) from FILIAL where FIL_TIP = MOV_TPC and FIL_INF = MOV_INC) end as COL_RAZ, "
    "CNV_DES, EPT_NOM";

const QString TTorvaleApiVenda::SaleJoins =
    "left join FUNCIONARIO VEN on VEN.FUN_COD = MOV_FUN "
    "left join GUIA on GUI_TIP = MOV_TPG and GUI_INF = MOV_ING "
    "left join CONDICAOPAGTO on CDP_COD = MOV_CDP and CDP_FLJ = MOV_FLJ "
    "left join CANALVENDA on CNV_COD = MOV_CNV left join PAUTA on EPT_PAT = MOV_EPT";

const QString TTorvaleApiVenda::SelectItems =
    "select MOVIMENTOITENS.*, PRO_COD, PRO_CCP, PRO_NOM, PRO_G01, PRO_G02, PRO_G03, PRO_G04, PRO_G05, PRO_G06, "
    "PRO_G07, "
    "PRO_G08, PRO_G09, PRO_G10, PRO_G11, PRO_G12, PRO_G13, PRO_G14, COR_NOM, "
    "case MOI_SIT when 'V' then 'Acerto' else 'Venda' end as SITUACAO from MOVIMENTOITENS "
    "left join PRODUTO on PRO_COD = MOI_PRO left join COR on COR_COD = PRO_COR where MOI_SIT <> 'C' and ";

// An instalment paid by card, form 3, has the card of its sale unless it names its own.
const QString TTorvaleApiVenda::SelectInstalments =
    "select MOVIMENTOPARCELAS.*, case when MOP_FPA = 3 then coalesce(MOP_ADC, MOV_ADC) end as MOV_ADC, "
    "case when MOP_FPA = 3 then coalesce(MOP_BAN, MOV_BAN) end as MOV_BAN, CTC_GER from MOVIMENTOPARCELAS "
    "left join MOVIMENTO on MOP_MOV = MOV_COD left join CONTRATOCARTAO on CTC_COD = MOP_ADC where ";

namespace {

/// One of the two lists in a sale, read for a whole batch.
class TSaleDetails {
public:
    TSaleDetails(TFirebirdConnection& erp, const QString& select, const QString& saleColumn, const QList<qint64>& sales,
                 const TKeyList& keys)
        : FRows(erp.Open(select + InCodes(saleColumn, sales))), FBySale(RowsByCode(FRows, saleColumn)),
          FMembers(keys, FRows)
    {}
    Q_DISABLE_COPY_MOVE(TSaleDetails)

    void Write(TJsonWriter& json, QByteArrayView key, qint64 sale) const
    {
        WriteListTwice(json, key, key, [&] { FMembers.WriteObjects(json, FBySale.value(sale)); });
    }

private:
    const TFirebirdRows FRows;
    const QHash<qint64, QList<TFirebirdRow>> FBySale;
    const TRowMembers FMembers;
};

} // namespace

bool TTorvaleApiVenda::Post(int quantidade) const
{
    return PostOutbox({.Route = {Rota.toLatin1(), "Vendas", "Erro na atualização da venda!"},
                       .Table = "MOVIMENTO",
                       .GuidColumn = "MOV_GUID",
                       .Columns = SaleColumns,
                       .Joins = SaleJoins,
                       .Condition = "MOV_SIT <> 'C' and MOV_MOT = 1",
                       .Body = std::bind_front(&TTorvaleApiVenda::Body, this)},
                      quantidade);
}

QByteArray TTorvaleApiVenda::Body(const TFirebirdRows& sales) const
{
    const QList<qint64> codes = RowsByCode(sales, "MOV_COD").keys();
    const TSaleDetails itens(FRun.Conexao, SelectItems, "MOI_MOV", codes, Keys::Itens);
    const TSaleDetails parcelas(FRun.Conexao, SelectInstalments, "MOP_MOV", codes, Keys::Parcelas);
    const TRowMembers venda(Keys::Venda, sales);
    return RootJson(Rota.toLatin1(), AllRows(sales), [&](TJsonWriter& json, const TFirebirdRow& sale) {
        const qint64 code = sale["MOV_COD"].AsInt64();
        venda.Write(json, sale);
        itens.Write(json, "ITENS", code);
        parcelas.Write(json, "PARCELAS", code);
    });
}
