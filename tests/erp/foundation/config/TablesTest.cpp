#include "tests/support/erp/TestHome.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;

namespace {

class ConfigTables : public testing::Test {
protected:
    TModelArquivo AddArchive(const TModelEstacao& estacao, const QString& name)
    {
        EXPECT_TRUE(DM.Arquivos.inserirAtualizar({.Estacao = estacao, .Nome = name}));
        return DM.Arquivos.listagemPor("N", "N").last();
    }
    QStringList Programs()
    {
        return Home.Column(
            "SELECT SISTEMA || ' ' || SERVICO || EXECUTAR || MONITORAR || SITUACAO || VERSAO FROM SERVICO");
    }

    TTestHome Home;
    TFrmDM& DM = Home.DM();
};

struct TCentralList : IListagemSistemas {
    QList<TEntry> ListarSistemas() override { return Entries ? *Entries : throw Exception("no answer"); }
    std::optional<QList<TEntry>> Entries;
};

TEST(Servico, NamesFollowFromTheDisplayName)
{
    const auto names = [](const QString& descricao) {
        const TModelServico servico{.Descricao = descricao};
        return QStringList{servico.DescricaoProcesso(), servico.DescricaoServico(), servico.DescricaoInstalar(2101001),
                           servico.DescricaoLog("/var/lib/torvale/")};
    };
    EXPECT_THAT(names("VAULTKEEP"), ElementsAre("vaultkeep.exe", "Torvalevaultkeep", "vaultkeep_linux_v21.010.01.deb",
                                                "/var/lib/torvale/LogVaultkeep.log"));
    EXPECT_THAT(names("TORVALE REPRESENTANTE"),
                ElementsAre("Tomcat8.exe", "Tomcat8", "torvale_representante_linux_v21.010.01.deb",
                            "/var/lib/tomcat10/torvalesistemas/logs/torvale-representante.txt"));
    EXPECT_EQ(names("OTHER").last(), "/var/lib/torvale/LogOverseer.log");
    EXPECT_EQ(EnumSistemaToString(TEnumSistema(11)), "EXCEPTION");
}

TEST_F(ConfigTables, AProgramRunsOnlyWithARowThatAllowsIt)
{
    EXPECT_FALSE(DM.Servicos.podeExecutar(TEnumSistema::Vaultkeep));
    Home.AddProgram(TEnumSistema::Vaultkeep);
    Home.AddProgram(TEnumSistema::Corvane);
    EXPECT_TRUE(DM.Servicos.podeExecutar(TEnumSistema::Vaultkeep));

    EXPECT_TRUE(DM.Servicos.ControlarServico({.Descricao = "VAULTKEEP", .Executar = "N", .Monitorar = "S"}));
    EXPECT_TRUE(DM.Servicos.atualizarVersaoServico(TEnumSistema::Vaultkeep, "21.009.01"));
    EXPECT_TRUE(DM.Servicos.atualizarVersaoServico(TEnumSistema::Corvane, "21.0x9.01"));
    EXPECT_THAT(Programs(), ElementsAre("VAULTKEEP SNSA2100901", "CORVANE SSNA0"));
    EXPECT_THAT(DM.Servicos.listagemMonitor(), ElementsAre(Field(&TModelServico::Versao, 2100901)));
}

TEST_F(ConfigTables, TheCentralListDecidesWhichProgramsAreActive)
{
    Home.AddProgram(TEnumSistema::Vaultkeep, {{"MONITORAR", "S"}, {"VERSAO", 2100901}, {"SITUACAO", "I"}});
    Home.AddProgram(TEnumSistema::Corvane);
    const QStringList before = Programs();
    TCentralList central;
    EXPECT_RAISES(DM.Servicos.buscarVezovuvoAzure(central), Exception, "no answer");
    EXPECT_EQ(Programs(), before);

    central.Entries = {{{1, "Setwell", false}, {2, "VAULTKEEP", true}, {12, "../../bin/sh", true}}};
    EXPECT_TRUE(DM.Servicos.buscarVezovuvoAzure(central));
    EXPECT_THAT(Programs(), ElementsAre("SETWELL NNNA1800101", "VAULTKEEP SSSA2100901", "CORVANE SSNI1800101"));
    EXPECT_THAT(Home.Errors, ElementsAre("Sistema desconhecido ignorado: ../../bin/sh"));
}

TEST(Estacao, TheFileNameTellsTheSystem)
{
    const std::tuple<const char*, const char*, int> cases[] = {{R"(D:\ERP\lantix.FDB)", "LANTIX", 5},
                                                               {"/srv/lantix/Merrant2.fdb", "MERRANT2", 6},
                                                               {"pedido", "PEDIDO", 7},
                                                               {"", "", 99}};
    for (const auto& [path, name, code] : cases) {
        const TModelEstacao estacao{.ArquivoFDB = path};
        EXPECT_EQ(estacao.identificarSistema(), name);
        EXPECT_EQ(estacao.identificarSistemaPorCodigo(), code);
    }
}

TEST(Estacao, TheContractsYearChoosesTheStorageAccount)
{
    const std::pair<const char*, const char*> cases[] = {
        {"00012004", "Torvale"}, {"00012005", "2005a2010"}, {"00012015", "2011a2015"}, {"00012016", "2016"},
        {"00012030", "2030"},    {"00012031", "Torvale"},   {"0001ABCD", "Torvale"},   {"12", "Torvale"}};
    for (const auto& [contract, account] : cases)
        EXPECT_EQ(ContainerName(TModelEstacao{.Contrato = contract}.identificarContainerAzure()),
                  QString("BackupContrato") + account);
    EXPECT_EQ(BackupContainerOfYear(2030), TContainer::ctBackupContrato2030);
}

TEST(Estacao, PartSizesNeitherOverflowNorVanish)
{
    EXPECT_EQ(TModelEstacao{.Divisao = 4096}.divisaoEmBytes(), 4'294'967'296);
    EXPECT_EQ(TModelEstacao{.Divisao = 0}.divisaoEmBytes(), 4'194'304);
    EXPECT_EQ(TModelEstacao{.Divisao = 64}.divisaoEmThreads(), 1);
}

TEST_F(ConfigTables, StationsComeWithTheHighestPlatformFirstAndWithTheirPasswords)
{
    const TTempFolder otherMachine;
    Home.AddStation({{"PLATAFORMA", 0}, {"SENHA", "in the clear"}, {"DIR_BKP", R"(/Srv\Bkp)"}, {"WEBLANTIX", "S"}});
    Home.AddStation({{"PLATAFORMA", 2}, {"SENHA", Home.Settings().GetSecrets().Protect("protected")}});
    const TModelEstacao inactive = Home.AddStation({{"PLATAFORMA", 3}});
    Home.AddStation({{"PLATAFORMA", 1}, {"SENHA", TSettings::Load(otherMachine.Path()).GetSecrets().Protect("lost")}});
    EXPECT_TRUE(DM.Estacoes.inativarEstacao(inactive));
    Home.Errors.clear();

    const QList<TModelEstacao> active = DM.Estacoes.listagemAtivas();
    const auto withPassword = [](const QString& senha) { return Field(&TModelEstacao::Senha, senha); };
    ASSERT_THAT(active, ElementsAre(withPassword("protected"), withPassword(""), withPassword("in the clear")));
    EXPECT_EQ(Home.Errors.size(), 1);
    EXPECT_EQ(active[2].ToString(), "12342019 - 1 - 0 - 4 - A - [00-11-22-33-44-55] - 127.0.0.1 - 10.0.0.2");
    EXPECT_EQ(active[2].diretorioFragmento(), "/Srv/Bkp/fragmento/");
    EXPECT_TRUE(active[2].isTorvaleIntegrador() && active[2].isTorvaleWebServiceLantix());
    EXPECT_EQ(DM.Estacoes.listagem().size(), 4);
    EXPECT_EQ(DM.Estacoes.totalRegistroPorID(inactive.Chave()), 1);
}

TEST_F(ConfigTables, TimersAreFoundInAnyCaseAndAMissingOneIsZero)
{
    EXPECT_EQ(DM.Temporizadores.obterPor("vaultkeep_backup"), 160s);
    EXPECT_EQ(DM.Temporizadores.obterPor("VAULTKEEP_HORARIO"), 0s);
}

TEST_F(ConfigTables, SchedulesLiveUnderPlatformOne)
{
    const TModelEstacao estacao = Home.AddStation({{"PLATAFORMA", 0}});
    DM.SQLiteConnection.Run("INSERT INTO HORARIO (CONTRATO, FILIAL, TERCA, HORA) VALUES ('12342019', 1, 'S', '0830')");

    EXPECT_TRUE(DM.Horarios.excluir(estacao.Chave()));
    EXPECT_EQ(DM.Horarios.listagem(estacao).value(0).ToString(),
              "1 - Seg: N - Ter: S - Qua: N - Qui: N - Sex: N - Sab: N - Dom: N - Hora: 0830");
    EXPECT_TRUE(DM.Horarios.excluir({"12342019", 1, 1}));
    EXPECT_THAT(DM.Horarios.listagem(estacao), IsEmpty());
}

TEST_F(ConfigTables, QueuedRunsCarryTheirStationAndTheirAge)
{
    EXPECT_TRUE(DM.Execucoes.inserirAtualizar({.Estacao = Home.AddStation({{"SENHA", "pw"}}), .Sistema = "LANTIX"}));
    EXPECT_TRUE(DM.Execucoes.inserirAtualizar({.Estacao = {.Contrato = "deleted"}}));
    const QList<TModelHorarioExecucao> runs = DM.Execucoes.listagemExecucao();
    ASSERT_EQ(runs.size(), 2);
    EXPECT_EQ(runs[0].Sistema + runs[0].Estacao.Senha, "LANTIXpw");
    EXPECT_EQ(runs[1].Estacao.Contrato, "");

    DM.SQLiteConnection.Run("UPDATE HORARIO_EXECUCAO SET AGENDADO_EM = DATETIME(AGENDADO_EM, '-5 hours')");
    EXPECT_TRUE(DM.Execucoes.existeAgendadaHa(7h));
    EXPECT_FALSE(DM.Execucoes.existeAgendadaHa(3h));

    EXPECT_TRUE(DM.Execucoes.deletarPorCodigo(runs[1]));
    EXPECT_EQ(DM.Execucoes.listagemExecucao().size(), 1);
    EXPECT_TRUE(DM.Execucoes.excluir(runs[0].Estacao.Chave()));
    EXPECT_THAT(DM.Execucoes.listagemExecucao(), IsEmpty());
}

TEST_F(ConfigTables, AnArchivePassesThroughItsStates)
{
    const TModelEstacao estacao = Home.AddStation({{"EXCLUIR_APOS", 9}});
    const TModelArquivo archive = AddArchive(estacao, R"(/Srv/Bkp\lantix_1.zip)");
    EXPECT_EQ(archive.Nome, "/Srv/Bkp/LANTIX_1.ZIP");
    EXPECT_EQ(archive.Estacao.ExcluirApos, 9);
    EXPECT_EQ(DM.Arquivos.totalArquivoPor("/Srv/Bkp/Lantix_1.Zip", 1), 1);
    EXPECT_EQ(DM.Arquivos.totalArquivoPor("/srv/bkp/LANTIX_1.ZIP", 1), 0);

    EXPECT_TRUE(DM.Partes.inserirAtualizar({.Arquivo = archive.Codigo, .Nome = "a.0001"}));
    EXPECT_TRUE(DM.Arquivos.marcarDividido(archive));
    EXPECT_EQ(DM.Arquivos.listagemPor("N", "S", "12342019", 1).size(), 1);
    EXPECT_THAT(DM.Arquivos.listagemPor("N", "S", "12342019", 2), IsEmpty());
    EXPECT_FALSE(DM.Arquivos.verificarSincronizado(archive.Nome, 1));

    EXPECT_TRUE(DM.Arquivos.marcarSincronizado(archive));
    EXPECT_THAT(DM.Arquivos.listagemPor("S", 1), ElementsAre(Field(&TModelArquivo::Sincronizado, true)));
    EXPECT_TRUE(DM.Arquivos.verificarSincronizado(archive.Nome, 1));
    EXPECT_THAT(DM.Partes.listagemPorArquivoFK(archive.Codigo), IsEmpty());

    EXPECT_TRUE(DM.Arquivos.marcarSincronizado(AddArchive(estacao, archive.Nome)));
    EXPECT_FALSE(DM.Arquivos.verificarSincronizado(archive.Nome, 1));
}

TEST_F(ConfigTables, AbandoningAndDeletingTakeOnlyWhatTheyName)
{
    const TModelEstacao first = Home.AddStation({{"FILIAL", 1}});
    const TModelEstacao second = Home.AddStation({{"FILIAL", 2}});
    EXPECT_TRUE(DM.Arquivos.marcarSincronizado(AddArchive(first, "sent")));
    EXPECT_TRUE(DM.Arquivos.marcarCorrompido(AddArchive(first, "corrupt").Codigo));
    EXPECT_TRUE(DM.Partes.inserirAtualizar(AddArchive(first, "waiting").Codigo, {"ours"}));
    EXPECT_TRUE(DM.Partes.inserirAtualizar(AddArchive(second, "other").Codigo, {"theirs"}));

    EXPECT_TRUE(DM.Arquivos.inativarArquivos(first.Chave()));
    EXPECT_THAT(Home.Column("SELECT SINCRONIZADO FROM ARQUIVO"), ElementsAre("S", "C", "I", "N"));
    EXPECT_THAT(Home.Column("SELECT NOME FROM ARQUIVO_PARTES"), ElementsAre("THEIRS"));
    EXPECT_TRUE(DM.Arquivos.excluir(second.Chave()));
    EXPECT_THAT(Home.Column("SELECT SINCRONIZADO || DIVIDIDO FROM ARQUIVO"), ElementsAre("SN", "CC", "II"));
    EXPECT_THAT(Home.Column("SELECT NOME FROM ARQUIVO_PARTES"), IsEmpty());
}

TEST_F(ConfigTables, PartsAreStoredOnceAllOrNoneAndListed999AtATime)
{
    QStringList names;
    for (int number = 1; number <= 1000; ++number)
        names << QString("part.%1").arg(number);
    DM.SQLiteConnection.Run("CREATE TRIGGER REFUSE BEFORE INSERT ON ARQUIVO_PARTES WHEN NEW.NOME = 'BAD' "
                            "BEGIN SELECT RAISE(ABORT, 'no'); END");
    EXPECT_FALSE(DM.Partes.inserirAtualizar(1, {"good", "bad"}));
    EXPECT_THAT(DM.Partes.listagemPorArquivoFK(1), IsEmpty());

    EXPECT_TRUE(DM.Partes.inserirAtualizar(1, names << "PART.1"));
    EXPECT_TRUE(DM.Partes.inserirAtualizar({.Arquivo = 1, .Nome = "Part.2"}));
    EXPECT_THAT(Home.Column("SELECT count(*) FROM ARQUIVO_PARTES"), ElementsAre("1000"));
    const QList<TModelArquivoParte> parts = DM.Partes.listagemPorArquivoFK(1);
    ASSERT_EQ(parts.size(), 999);

    EXPECT_TRUE(DM.Partes.deletarPorCodigo(parts[0]));
    EXPECT_TRUE(DM.Partes.deletarPorDescricao("part.2"));
    const QList<TModelArquivoParte> rest = DM.Partes.listagemPorArquivoFK(1);
    EXPECT_EQ(rest.first().Nome + rest.last().Nome, "PART.3PART.1000");
}

} // namespace
