#include "erp/foundation/config/Horario.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

constexpr int SchedulePlatform = 1;

TModelHorario ReadHorario(const QSqlRecord& row)
{
    const auto text = [&](const char* column) { return row.value(column).toString(); };
    return {.Codigo = row.value("CODIGO").toInt(),
            .Segunda = text("SEGUNDA"),
            .Terca = text("TERCA"),
            .Quarta = text("QUARTA"),
            .Quinta = text("QUINTA"),
            .Sexta = text("SEXTA"),
            .Sabado = text("SABADO"),
            .Domingo = text("DOMINGO"),
            .Horario = text("HORA")};
}

QVariantMap ColumnsOf(const TModelHorario& horario)
{
    return {{"SEGUNDA", horario.Segunda}, {"TERCA", horario.Terca}, {"QUARTA", horario.Quarta},
            {"QUINTA", horario.Quinta},   {"SEXTA", horario.Sexta}, {"SABADO", horario.Sabado},
            {"DOMINGO", horario.Domingo}, {"HORA", horario.Horario}};
}

} // namespace

std::chrono::milliseconds TControllerTemporizador::obterPor(const QString& nome) const
{
    const QVariant tempo = FDatabase.Value("SELECT TEMPO FROM TEMPORIZADOR WHERE DESCRICAO = :DESCRICAO",
                                           {{"DESCRICAO", UpperCase(nome)}});
    return std::chrono::milliseconds(tempo.toLongLong());
}

QList<TModelTemporizador> TControllerTemporizador::listagem() const
{
    return FDatabase.List("SELECT * FROM TEMPORIZADOR ORDER BY DESCRICAO", {}, [](const QSqlRecord& row) {
        return TModelTemporizador{row.value("CODIGO").toInt(), row.value("DESCRICAO").toString(),
                                  row.value("TEMPO").toLongLong()};
    });
}

bool TControllerTemporizador::alterar(const TModelTemporizador& antes, const TModelTemporizador& depois) const
{
    return FDatabase.Update("TEMPORIZADOR", {{"CODIGO", antes.Codigo}}, {{"TEMPO", antes.Tempo}},
                            {{"TEMPO", depois.Tempo}});
}

QString TModelHorario::ToString() const
{
    return Format("%d - Seg: %s - Ter: %s - Qua: %s - Qui: %s - Sex: %s - Sab: %s - Dom: %s - Hora: %s", Codigo,
                  Segunda, Terca, Quarta, Quinta, Sexta, Sabado, Domingo, Horario);
}

QList<TModelHorario> TControllerHorario::listagem(const TModelEstacao& estacao) const
{
    const TChaveEstacao chave{estacao.Contrato, estacao.Filial, SchedulePlatform};
    return FDatabase.List("SELECT * FROM HORARIO where " + TChaveEstacao::Condition, chave.Params(), ReadHorario);
}

bool TControllerHorario::inserir(const TModelEstacao& estacao, const TModelHorario& horario) const
{
    QVariantMap columns = ColumnsOf(horario);
    columns.insert({{"CONTRATO", estacao.Contrato}, {"FILIAL", estacao.Filial}, {"PLATAFORMA", SchedulePlatform}});
    return FDatabase.Insert("HORARIO", columns);
}

bool TControllerHorario::alterar(const TModelHorario& antes, const TModelHorario& depois) const
{
    return FDatabase.Update("HORARIO", {{"CODIGO", antes.Codigo}}, ColumnsOf(antes), ColumnsOf(depois));
}

bool TControllerHorario::deletarPorCodigo(int codigo) const
{
    return FDatabase.Write("DELETE FROM HORARIO WHERE CODIGO = :CODIGO", {{"CODIGO", codigo}});
}

bool TControllerHorario::excluir(const TChaveEstacao& estacao) const
{
    return FDatabase.Write("DELETE FROM HORARIO where " + TChaveEstacao::Condition, estacao.Params());
}

bool TControllerHorarioExecucao::inserirAtualizar(const TModelHorarioExecucao& horario) const
{
    return FDatabase.Write("INSERT INTO HORARIO_EXECUCAO (CONTRATO, FILIAL, PLATAFORMA, SISTEMA) "
                           "VALUES (:CONTRATO, :FILIAL, :PLATAFORMA, :SISTEMA)",
                           horario.Estacao.Chave().Params() + TSqlParams{{"SISTEMA", horario.Sistema}});
}

QList<TModelHorarioExecucao> TControllerHorarioExecucao::listagemExecucao() const
{
    const auto read = [this](const QSqlRecord& row) {
        return TModelHorarioExecucao{.Codigo = row.value("CODIGO").toInt(),
                                     .Estacao = TControllerEstacao(FDatabase).preencherEstacao(row),
                                     .Sistema = row.value("SISTEMA").toString()};
    };
    return FDatabase.List("SELECT H.CODIGO, H.SISTEMA, E.* FROM HORARIO_EXECUCAO H LEFT JOIN ESTACAO E "
                          "ON E.CONTRATO = H.CONTRATO and E.FILIAL = H.FILIAL and E.PLATAFORMA = H.PLATAFORMA "
                          "ORDER BY H.CODIGO",
                          {}, read);
}

bool TControllerHorarioExecucao::existeAgendadaHa(std::chrono::hours age) const
{
    return FDatabase
        .Value("SELECT 1 FROM HORARIO_EXECUCAO WHERE AGENDADO_EM >= DATETIME('NOW', :IDADE, 'LOCALTIME')",
               {{"IDADE", Format("-%d hours", age.count())}})
        .isValid();
}

bool TControllerHorarioExecucao::deletarPorCodigo(const TModelHorarioExecucao& horario) const
{
    return FDatabase.Write("DELETE FROM HORARIO_EXECUCAO WHERE CODIGO = :CODIGO", {{"CODIGO", horario.Codigo}});
}

bool TControllerHorarioExecucao::excluir(const TChaveEstacao& estacao) const
{
    return FDatabase.Write("DELETE FROM HORARIO_EXECUCAO where " + TChaveEstacao::Condition, estacao.Params());
}
