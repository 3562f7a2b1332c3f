#include "erp/services/tallyrun/senders/Colaborador.h"

#include "erp/services/tallyrun/senders/Keys.h"

namespace {

const QString OcorrenciaColumns =
    "CEO_GUID, COL.COL_TIP, COL.COL_INF, CEO_COD, CEO_EMP, CEO_COL, CEO_ORI, CEO_DTE, CEO_DTI, CEO_ABV, CEO_CFA, "
    "CEO_CTF, "
    "CEO_USU, CEO_FIL, CEO_INT, CEO_OBS, CEO_TIP, CEO_GEA, CEO_GEF, CEO_UAO, CFA.CTF_NOM as CFA_NOM, CTF.CTF_NOM, "
    "case CEO_ORI when 1 then 'Manual' when 2 then 'Troca de Categoria' when 3 then 'Troca de Grupo Econômico' "
    "when 5 then 'Cliente Inativo' when 6 then 'Cliente Ativo' end as ORI_DES, "
    "case CEO_TIP when 1 then 'Geral' when 2 then 'Comercial' when 3 then 'Financeira' end as TIP_DES, "
    "CEO_USU || ' - ' || USU.COL_RAZ as USU_RAZ, GEA.GRC_DES as GEA_DES, GEF.GRC_DES as GEF_DES, "
    "left(FIL_COD || ' - ' || iif(coalesce(FIL_APE, '') <> '', FIL_APE, FIL_RAZ), 70) as FIL_RAZ";

const QString OcorrenciaJoins = "left join COLABORADOR COL on COL.COL_COD = CEO_COL "
                                "left join CATEGORIAFINANCEIRA CFA on CFA.CTF_EMP = CEO_EMP and CFA.CTF_COD = CEO_CFA "
                                "left join CATEGORIAFINANCEIRA CTF on CTF.CTF_EMP = CEO_EMP and CTF.CTF_COD = CEO_CTF "
                                "left join GRUPOCLIENTE GEA on GEA.GRC_COD = CEO_GEA "
                                "left join GRUPOCLIENTE GEF on GEF.GRC_COD = CEO_GEF "
                                "left join COLABORADOR USU on USU.COL_COD = CEO_USU "
                                "left join FILIAL on FIL_EMP = CEO_EMP and FIL_COD = coalesce(CEO_FIL, 1)";

} // namespace

bool TTorvaleApiColaborador::Post(int quantidade) const
{
    const QString table = FRun.IsMatriz() ? "COLABORADOR" : "CLIENTE";
    const QString prefix = FRun.IsMatriz() ? "COL_" : "CLI_";
    const auto columnOf = [prefix, filled = TRowMembers::OfStation(FRun.IsMatriz())](const TKeyList::TKey& key) {
        return filled(key).replace("COL_", prefix);
    };
    return PostOutbox({.Route = {Rota.toLatin1(), "Colaborador", "Erro na atualização do colaborador!"},
                       .Table = table,
                       .GuidColumn = prefix + "GUID",
                       .Columns = table + ".*",
                       .Body = PlainBody(Rota, Keys::Colaborador, columnOf),
                       .AtualizaColaborador = true},
                      quantidade);
}

QString TTorvaleApiColaborador::get(const QString& tipo, const QString& inscricao) const
{
    return GetBy("COL_TIP", tipo, "COL_INF", inscricao);
}

bool TTorvaleApiColaboradorEmpresaOcorrencia::Post(int quantidade) const
{
    return PostOutbox({.Route = {Rota.toLatin1(), "Ocorrencia", "Erro na atualização da ocorrencia!"},
                       .Table = "COLABORADOREMPRESAOCORRENCIA",
                       .GuidColumn = "CEO_GUID",
                       .Columns = OcorrenciaColumns,
                       .Joins = OcorrenciaJoins,
                       .Body = PlainBody(Rota, Keys::Ocorrencia)},
                      quantidade);
}

QString TTorvaleApiColaboradorEmpresaOcorrencia::get(const QString& tipo, const QString& inscricao) const
{
    return GetBy("COL_TIP", tipo, "COL_INF", inscricao);
}
