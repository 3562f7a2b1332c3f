#include "erp/foundation/config/Versao.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

struct TStep {
    QString Descricao;
    QStringList Statements;
};

// The steps are plain texts, so a setting is written into its statement in place of this.
const QString ReceivablesHostMark = "{ReceivablesHost}";

const QString ReferencesEstacao =
    "FOREIGN KEY (CONTRATO, FILIAL, PLATAFORMA) REFERENCES ESTACAO (CONTRATO, FILIAL, PLATAFORMA)";

QString CreateTable(const QString& name, const QStringList& columns)
{
    return Format("CREATE TABLE IF NOT EXISTS %s (\n  %s\n)", name, columns.join(",\n  "));
}

QString AddToEstacao(const QString& column)
{
    return "ALTER TABLE ESTACAO ADD " + column;
}

QString Flag(const QString& name)
{
    return name + " CHAR(1) NOT NULL DEFAULT N";
}

QString InsertTimer(const QString& name, int milliseconds)
{
    return Format("INSERT OR REPLACE INTO TEMPORIZADOR (DESCRICAO,TEMPO) VALUES (%s,%d);", QuotedStr(name),
                  milliseconds);
}

/// The first is step 1. Files in the field have passed these: add to the end, and change nothing.
const QList<TStep>& Steps()
{
    // clang-format off
    static const QList<TStep> steps = {
        {"Tabela VERSAO",
         {CreateTable("VERSAO", {"VERSAO INTEGER PRIMARY KEY NOT NULL",
                                 "DESCRICAO TEXT",
                                 "DATA DATETIME NOT NULL DEFAULT (DATETIME('NOW','LOCALTIME'))"})}},
        {"Tabela ESTACAO",
         {CreateTable("ESTACAO", {"CONTRATO NVARCHAR(8) NOT NULL",
                                  "FILIAL INTEGER NOT NULL DEFAULT 1",
                                  "PLATAFORMA INTEGER NOT NULL DEFAULT 0",
                                  "ARQ_FDB VARCHAR(500)",
                                  "DIR_BKP VARCHAR(500)",
                                  "DIR_NVM VARCHAR(500)",
                                  "SITUACAO CHAR(1) NOT NULL DEFAULT A",
                                  "DIVISAO INTEGER NOT NULL DEFAULT 4",
                                  "MAC VARCHAR(20) NOT NULL",
                                  "MAQUINA VARCHAR(50) NOT NULL",
                                  "IPLOCAL VARCHAR(15) NOT NULL",
                                  "USUARIO VARCHAR(20) NOT NULL DEFAULT SYSDBA",
                                  "SENHA VARCHAR(30) NOT NULL DEFAULT ''",
                                  "PORTA INTEGER NOT NULL DEFAULT 3050",
                                  "CONSTRAINT PK_ESTACAO_1 PRIMARY KEY (CONTRATO, FILIAL, PLATAFORMA)"})}},
        {"Tabela ARQUIVO",
         {CreateTable("ARQUIVO", {"CODIGO INTEGER NOT NULL CONSTRAINT PK_ARQUIVO_1 PRIMARY KEY AUTOINCREMENT",
                                  "CONTRATO NVARCHAR(8) NOT NULL",
                                  "FILIAL INTEGER NOT NULL DEFAULT 0",
                                  "PLATAFORMA INTEGER NOT NULL DEFAULT 0",
                                  "NOME TEXT NOT NULL",
                                  Flag("SINCRONIZADO"),
                                  Flag("DIVIDIDO"),
                                  "CONSTRAINT FK_ESTACAO_1 " + ReferencesEstacao})}},
        {"Tabela ARQUIVO_PARTES",
         {CreateTable("ARQUIVO_PARTES",
                      {"CODIGO INTEGER NOT NULL CONSTRAINT PK_ARQUIVO_PARTES_1 PRIMARY KEY AUTOINCREMENT",
                       "ARQUIVO INTEGER NOT NULL",
                       "NOME TEXT NOT NULL",
                       "CONSTRAINT FK_ARQUIVO_PARTES_1 FOREIGN KEY (ARQUIVO) REFERENCES ARQUIVO (CODIGO)"})}},
        {"Tabela SERVICO",
         {CreateTable("SERVICO", {"CODIGO INTEGER NOT NULL CONSTRAINT PK_SERVICO_1 PRIMARY KEY",
                                  "SISTEMA VARCHAR(100)",
                                  Flag("SERVICO"),
                                  "EXECUTAR CHAR(1) NOT NULL DEFAULT S",
                                  Flag("ATUALIZAR"),
                                  Flag("MONITORAR"),
                                  "VERSAO INTEGER NOT NULL DEFAULT 1800101"})}},
        {"Tabela HORARIO",
         {CreateTable("HORARIO", {"CODIGO INTEGER NOT NULL CONSTRAINT PK_HORARIO_1 PRIMARY KEY",
                                  "CONTRATO NVARCHAR(8) NOT NULL",
                                  "FILIAL INTEGER NOT NULL DEFAULT 0",
                                  "PLATAFORMA INTEGER NOT NULL DEFAULT 1",
                                  Flag("SEGUNDA"), Flag("TERCA"), Flag("QUARTA"), Flag("QUINTA"), Flag("SEXTA"),
                                  Flag("SABADO"), Flag("DOMINGO"),
                                  "HORA VARCHAR(5) NOT NULL DEFAULT '08:00'",
                                  "CONSTRAINT FK_HORARIO_1 " + ReferencesEstacao})}},
        {"Tabela HORARIO_EXECUCAO",
         {CreateTable("HORARIO_EXECUCAO", {"CODIGO INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL",
                                           "CONTRATO NVARCHAR(8) NOT NULL",
                                           "FILIAL INTEGER NOT NULL DEFAULT 1",
                                           "PLATAFORMA INTEGER NOT NULL DEFAULT 0",
                                           "SISTEMA TEXT",
                                           "AGENDADO_EM DATETIME NOT NULL DEFAULT (DATETIME ('NOW', 'LOCALTIME'))",
                                           ReferencesEstacao})}},
        {"Add campo BUSINESS na tabela ESTACAO",
         {AddToEstacao(Flag("BUSINESS"))}},
        {"Add campo FINANCEIRO,DATASNAP_SERVER,DATASNAP_PORTA,TORVALE_IP,RESERVA_HD,EXCLUIR_APOS na tabela ESTACAO ",
         {AddToEstacao(Flag("FINANCEIRO")),
          AddToEstacao("TORVALE_IP CHAR(1) NOT NULL DEFAULT S"),
          AddToEstacao("DATASNAP_SERVER VARCHAR(100)"),
          AddToEstacao("DATASNAP_PORTA INTEGER NOT NULL DEFAULT 211"),
          AddToEstacao("RESERVA_HD INTEGER NOT NULL DEFAULT 10"),
          AddToEstacao("EXCLUIR_APOS INTEGER NOT NULL DEFAULT 7")}},
        // The order of the timers matters: the seventh is deleted by its number two steps on.
        {"Tabela TEMPORIZADOR",
         {CreateTable("TEMPORIZADOR", {"CODIGO INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL",
                                       "DESCRICAO VARCHAR(100)",
                                       "TEMPO INT64 NOT NULL DEFAULT 60000"}),
          InsertTimer("CORVANE", 60'000),
          InsertTimer("TALLYRUN", 60'000),
          InsertTimer("VENDORA", 60'000),
          InsertTimer("WATCHPOST", 60'000),
          InsertTimer("TORVALE_IP", 300'000),
          InsertTimer("OVERSEER", 10'000),
          InsertTimer("VAULTKEEP_HORARIO", 60'000),
          InsertTimer("VAULTKEEP_BACKUP", 160'000),
          InsertTimer("VAULTKEEP_DIVISAO", 120'000),
          InsertTimer("VAULTKEEP_TRANSMISSAO", 90'000)}},
        {"Add campo REPRESENTANTE,SERVER_REPRESENTANTE,PORTA_REPRESENTANTE na tabela ESTACAO ",
         {AddToEstacao(Flag("REPRESENTANTE")),
          AddToEstacao("SERVER_REPRESENTANTE VARCHAR(100) DEFAULT LOCALHOST"),
          AddToEstacao("PORTA_REPRESENTANTE INTEGER NOT NULL DEFAULT 45900")}},
        {"Add campo SITUACAO na tabela SERVICO ",
         {"DELETE FROM TEMPORIZADOR WHERE CODIGO = 7",
          InsertTimer("VAULTKEEP_REINICIAR", 10'800'000),
          "ALTER TABLE SERVICO ADD SITUACAO CHAR(1) NOT NULL DEFAULT A"}},
        {"update caminho chequereceber na tabela estacao ",
         {"UPDATE ESTACAO SET DATASNAP_SERVER = " + ReceivablesHostMark}},
        {"update torvale_ip desabilitando filial na tabela estacao ",
         {"UPDATE ESTACAO SET TORVALE_IP = 'N' WHERE FILIAL > 1",
          AddToEstacao("AZURE_DIAS INTEGER NOT NULL DEFAULT 15"),
          AddToEstacao("AZURE_TOTAL INTEGER NOT NULL DEFAULT 15")}},
        {"add tempo para manutencao azure",
         {InsertTimer("VAULTKEEP_MANUTENCAO_AZURE", 3'600'000)}},
        {"add tempo para torvale integrador ",
         {InsertTimer("INTEGRADOR_SERVICE", 90'000)}},
        {"campos novos WEBLANTIX,SERVER_WEBLANTIX,PORTA_WEBLANTIX  tabela estacao ",
         {AddToEstacao(Flag("WEBLANTIX")),
          AddToEstacao("SERVER_WEBLANTIX VARCHAR(100) DEFAULT LOCALHOST"),
          AddToEstacao("PORTA_WEBLANTIX INTEGER NOT NULL DEFAULT 46000")}},
        {"campos novos ECOMMERCE tabela estacao ",
         {AddToEstacao(Flag("ECOMMERCE"))}},
        {"add tempo para ecommerce reiniciar ",
         {InsertTimer("VENDORA_REINICIAR", 1'800'000)}},
        {" diminuido tempo manutencao azure ",
         {"UPDATE ESTACAO SET AZURE_DIAS = 14, AZURE_TOTAL = 14"}},
        {" campo quantidade registro transmitir ",
         {AddToEstacao("INTEGRADOR_QTD_MALOTE INTEGER NOT NULL DEFAULT 250")}},
        {" tabela estacao campo deps | novo temporizador | reduzido tempo manutencao azure ",
         {AddToEstacao(Flag("DEPS")),
          InsertTimer("GAUGELINE", 60'000),
          "UPDATE ESTACAO SET AZURE_DIAS = 10, AZURE_TOTAL = 10"}},
        {"campo MD5 na tabela ARQUIVO",
         {"ALTER TABLE ARQUIVO ADD MD5 CHAR(32)"}},
    };
    // clang-format on
    return steps;
}

QString WithSettings(QString sql, const TSettings& settings)
{
    return sql.replace(ReceivablesHostMark, QuotedStr(settings.Get(Setting::ReceivablesHost)));
}

} // namespace

bool TControllerVersaoSistema::AtualizarBancoDados() const
{
    // The first step always runs: its row shows when a program last started.
    bool succeeded = FDatabase.Write([&] { RunStep(1); });
    while (succeeded && versaoAtual() < Steps().size()) {
        succeeded = FDatabase.Write([&] {
            // Read again under the lock: another program may just have taken this step.
            if (const int version = versaoAtual(); version < Steps().size())
                RunStep(version + 1);
        });
    }
    return succeeded;
}

int TControllerVersaoSistema::versaoAtual() const
{
    return FDatabase.Value("select max(versao) as versao from versao").toInt();
}

void TControllerVersaoSistema::RunStep(int number) const
{
    const TStep& step = Steps()[number - 1];
    for (const QString& statement : step.Statements) {
        try {
            FDatabase.Run(WithSettings(statement, FDatabase.GetSettings()));
        } catch (const EDatabaseError& failure) {
            // Earlier builds could add a column and then fail to record the step.
            if (!failure.Message().contains("duplicate column name"))
                throw EDatabaseError(Format("Versão %d: %s", number, failure.Message()));
        }
    }
    FDatabase.Run("INSERT OR REPLACE INTO VERSAO (VERSAO,DESCRICAO) VALUES (:VERSAO,:DESCRICAO)",
                  {{"VERSAO", number}, {"DESCRICAO", step.Descricao}});
}
