#include "erp/foundation/config/Estacao.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

template <class TValue>
using TColumn = std::pair<const char*, TValue TModelEstacao::*>;

constexpr TColumn<QString> TextColumns[] = {
    {"CONTRATO", &TModelEstacao::Contrato},
    {"ARQ_FDB", &TModelEstacao::ArquivoFDB},
    {"DIR_BKP", &TModelEstacao::DiretorioBKP},
    {"DIR_NVM", &TModelEstacao::DiretorioNVM},
    {"SITUACAO", &TModelEstacao::Situacao},
    {"MAC", &TModelEstacao::Mac},
    {"MAQUINA", &TModelEstacao::Maquina},
    {"IPLOCAL", &TModelEstacao::IpLocal},
    {"USUARIO", &TModelEstacao::Usuario},
    {"BUSINESS", &TModelEstacao::Business},
    {"ECOMMERCE", &TModelEstacao::Ecommerce},
    {"FINANCEIRO", &TModelEstacao::ChequeReceber},
    {"WEBLANTIX", &TModelEstacao::Integrador},
    {"DATASNAP_SERVER", &TModelEstacao::DatasnapServidor},
    {"TORVALE_IP", &TModelEstacao::TorvaleIP},
    {"REPRESENTANTE", &TModelEstacao::Representante},
    {"SERVER_REPRESENTANTE", &TModelEstacao::ServidorRepresentante},
    {"WEBLANTIX", &TModelEstacao::WebServiceLantix},
    {"SERVER_WEBLANTIX", &TModelEstacao::ServidorWebServiceLantix},
    {"DEPS", &TModelEstacao::DEPS},
};

constexpr TColumn<int> NumberColumns[] = {
    {"FILIAL", &TModelEstacao::Filial},
    {"PLATAFORMA", &TModelEstacao::Plataforma},
    {"DIVISAO", &TModelEstacao::Divisao},
    {"PORTA", &TModelEstacao::Porta},
    {"DATASNAP_PORTA", &TModelEstacao::DatasnapPorta},
    {"RESERVA_HD", &TModelEstacao::ReservaHD},
    {"EXCLUIR_APOS", &TModelEstacao::ExcluirApos},
    {"PORTA_REPRESENTANTE", &TModelEstacao::PortaRepresentante},
    {"AZURE_DIAS", &TModelEstacao::AzureDias},
    {"AZURE_TOTAL", &TModelEstacao::AzureTotal},
    {"PORTA_WEBLANTIX", &TModelEstacao::PortaWebServiceLantix},
    {"INTEGRADOR_QTD_MALOTE", &TModelEstacao::IntegradorMalote},
};

QVariantMap ColumnsOf(const TModelEstacao& estacao)
{
    QVariantMap columns;
    for (const auto& [column, member] : TextColumns)
        columns[column] = estacao.*member;
    for (const auto& [column, member] : NumberColumns)
        columns[column] = estacao.*member;
    return columns;
}

int PartMegabytes(int divisao)
{
    constexpr int usual = 4;
    return divisao < 1 ? usual : divisao;
}

} // namespace

QString TModelEstacao::ToString() const
{
    return Format("%s - %d - %d - %d - %s - [%s] - %s - %s", Contrato, Filial, Plataforma, Divisao, Situacao, Mac,
                  Maquina, IpLocal);
}

TFirebirdServer TModelEstacao::getServidor(TFirebirdProtocol protocol) const
{
    return {.Protocol = protocol, .Host = Maquina, .Port = Porta, .User = Usuario, .Password = Senha};
}

QString TModelEstacao::identificarSistema() const
{
    return UpperCase(ExtractFileName(ArquivoFDB)).remove(".FDB");
}

int TModelEstacao::identificarSistemaPorCodigo() const
{
    constexpr std::pair<const char*, int> codes[] = {{"LANTIX", 5}, {"MERRANT", 6}, {"CONTABIL", 1}, {"PEDIDO", 7}};
    constexpr int other = 99;
    const QString sistema = identificarSistema();
    for (const auto& [word, code] : codes) {
        if (sistema.contains(word))
            return code;
    }
    return other;
}

TContainer TModelEstacao::identificarContainerAzure() const
{
    return BackupContainerOfYear(Contrato.mid(4, 4).toInt());
}

QString TModelEstacao::diretorioFragmento() const
{
    return JoinPath(DiretorioBKP, "fragmento/");
}

qint64 TModelEstacao::divisaoEmBytes() const
{
    return qint64(PartMegabytes(Divisao)) * 1024 * 1024;
}

int TModelEstacao::divisaoEmThreads() const
{
    static const QHash<int, int> threadsByMegabytes = {{1, 10}, {2, 6}, {4, 5}, {8, 3}, {16, 2}, {32, 2}};
    return threadsByMegabytes.value(PartMegabytes(Divisao), 1);
}

int TControllerEstacao::totalRegistroPorID(const TChaveEstacao& chave) const
{
    return FDatabase.Value("SELECT count(*) FROM ESTACAO where " + TChaveEstacao::Condition, chave.Params()).toInt();
}

QList<TModelEstacao> TControllerEstacao::listagemAtivas() const
{
    return List("where SITUACAO = 'A'");
}

QList<TModelEstacao> TControllerEstacao::listagem() const
{
    return List({});
}

QList<TModelEstacao> TControllerEstacao::List(const QString& where, const TSqlParams& params) const
{
    return FDatabase.List("SELECT * FROM ESTACAO " + where + " ORDER BY PLATAFORMA DESC, CONTRATO, FILIAL", params,
                          [this](const QSqlRecord& row) { return preencherEstacao(row); });
}

std::optional<TModelEstacao> TControllerEstacao::buscar(const TChaveEstacao& chave) const
{
    const QList<TModelEstacao> found = List("where " + TChaveEstacao::Condition, chave.Params());
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

bool TControllerEstacao::inserir(const TModelEstacao& estacao) const
{
    QVariantMap columns = ColumnsOf(estacao);
    // In old files the column's default is a password.
    columns["SENHA"] = QString();
    return FDatabase.Insert("ESTACAO", columns);
}

bool TControllerEstacao::alterar(const TModelEstacao& antes, const TModelEstacao& depois) const
{
    return FDatabase.Update("ESTACAO", antes.Chave().Params(), ColumnsOf(antes), ColumnsOf(depois));
}

bool TControllerEstacao::excluir(const TChaveEstacao& chave) const
{
    return FDatabase.Write("DELETE FROM ESTACAO where " + TChaveEstacao::Condition, chave.Params());
}

bool TControllerEstacao::inativarEstacao(const TModelEstacao& estacao) const
{
    return FDatabase.Write("UPDATE ESTACAO SET SITUACAO = 'I' where " + TChaveEstacao::Condition,
                           estacao.Chave().Params());
}

TModelEstacao TControllerEstacao::preencherEstacao(const QSqlRecord& row) const
{
    TModelEstacao estacao;
    for (const auto& [column, member] : TextColumns)
        estacao.*member = row.value(column).toString();
    for (const auto& [column, member] : NumberColumns)
        estacao.*member = row.value(column).toInt();
    try {
        estacao.Senha = PasswordOf(estacao.Usuario, row.value("SENHA").toString());
    } catch (const Exception& failure) {
        FDatabase.ReportError(
            Format("Erro na senha da estação %s - %d --> %s", estacao.Contrato, estacao.Filial, failure.Message()));
    }
    return estacao;
}

QString TControllerEstacao::PasswordOf(const QString& user, const QString& stored) const
{
    const TSettings& settings = FDatabase.GetSettings();
    if (!SameText(user, "SYSDBA"))
        return settings.Reveal(stored);
    const QString own = IsCopyOfOldSetting(stored) ? QString() : settings.Reveal(stored);
    if (!own.isEmpty())
        return own;
    const QString setting = settings.Get(Setting::FirebirdAdminPassword);
    return setting.isEmpty() ? settings.Reveal(stored) : setting;
}

// Earlier builds made the setting of their first start the column's default. Protecting gives another text each
// time, so a password that was entered for a station never equals it.
bool TControllerEstacao::IsCopyOfOldSetting(const QString& stored) const
{
    return TSecretProtector::IsProtected(stored) &&
           FDatabase.Value("SELECT dflt_value FROM pragma_table_info('ESTACAO') WHERE name = 'SENHA'").toString() ==
               QuotedStr(stored);
}
