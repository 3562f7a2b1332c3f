#include "tests/support/erp/TestHome.h"

#include "erp/foundation/Geral.h"
#include "platform/rtl/Format.h"
#include "platform/system/Processes.h"

#include <QDir>

#include <unistd.h>

TTestHome::TTestHome()
{
    qputenv("TORVALE_HOME", QFile::encodeName(Path()));
    QDir(Path()).mkdir("bin");
    Set(Setting::ServiceManager, "processes");
    Set(Setting::ProgramFolder, Path("bin"));
    Set(Setting::WebServiceToken, "token-of-the-test");
}

TTestHome::~TTestHome()
{
    for (const QFileInfo& program : QDir(Path("bin")).entryInfoList(QDir::Files)) {
        for (const qint64 id : FindProcesses(program.filePath()))
            EndProcess(id, TEndProcess::Force);
    }
    qunsetenv("TORVALE_HOME");
}

TFrmDM& TTestHome::DM()
{
    if (!FDM) {
        FDM = std::make_unique<TFrmDM>(Settings(), [this](const QString& message) { Errors << message; });
        Assert(FDM->VersaoSistema.AtualizarBancoDados(), "The configuration database could not be migrated");
    }
    return *FDM;
}

QStringList TTestHome::Column(const QString& sql)
{
    return DM().SQLiteConnection.List(sql, {}, [](const QSqlRecord& row) { return row.value(0).toString(); });
}

void TTestHome::Insert(const QString& table, QVariantMap defaults, const QVariantMap& columns)
{
    defaults.insert(columns);
    const QStringList names = defaults.keys();
    TSqlParams params;
    for (const QString& name : names)
        params.append({name, defaults[name]});
    DM().SQLiteConnection.Run(
        Format("INSERT OR REPLACE INTO %s (%s) VALUES (:%s)", table, names.join(", "), names.join(", :")), params);
}

TModelEstacao TTestHome::AddStation(const QVariantMap& columns)
{
    Insert("ESTACAO",
           {{"CONTRATO", "12342019"},
            {"FILIAL", 1},
            {"PLATAFORMA", 1},
            {"MAC", "00-11-22-33-44-55"},
            {"MAQUINA", "127.0.0.1"},
            {"IPLOCAL", "10.0.0.2"}},
           columns);
    const QList<QSqlRecord> rows = DM().SQLiteConnection.Run("SELECT * FROM ESTACAO WHERE rowid = last_insert_rowid()");
    return DM().Estacoes.preencherEstacao(rows.first());
}

TModelEstacao TTestHome::AddStation(const TFirebirdServer& server, const QString& database, QVariantMap columns)
{
    QVariantMap all = {{"ARQ_FDB", database},
                       {"MAQUINA", server.Host},
                       {"PORTA", server.Port},
                       {"USUARIO", server.User},
                       {"SENHA", Settings().GetSecrets().Protect(server.Password)}};
    all.insert(std::move(columns));
    return AddStation(all);
}

void TTestHome::AddProgram(TEnumSistema sistema, const QVariantMap& columns)
{
    Insert("SERVICO",
           {{"CODIGO", static_cast<int>(sistema)}, {"SISTEMA", EnumSistemaToString(sistema)}, {"SERVICO", "S"}},
           columns);
}

void TTestHome::SetTimer(const QString& name, qint64 milliseconds)
{
    DM().SQLiteConnection.Run("UPDATE TEMPORIZADOR SET TEMPO = :TEMPO WHERE DESCRICAO = :NOME",
                              {{"TEMPO", milliseconds}, {"NOME", name}});
}

std::unique_ptr<TServiceFrame> TTestHome::CreateFrame(TEnumSistema sistema) const
{
    auto frame = std::make_unique<TServiceFrame>(TServiceProgram{sistema, "21.009.01"}, Settings(),
                                                 CreateServiceManager(Settings()));
    frame->PrepareConfiguration();
    return frame;
}

QString TTestHome::InstallProgram(const QString& builtProgram, const QString& name) const
{
    // A process is known by its file, so a symbolic link would not do.
    const QString path = Path("bin/" + name);
    if (link(QFile::encodeName(builtProgram).constData(), QFile::encodeName(path).constData()) != 0)
        Assert(QFile::copy(builtProgram, path), "Cannot install " + builtProgram);
    return path;
}

QStringList TTestHome::Log(TEnumSistema sistema) const
{
    QFile file(Path(EnumSistemaToLog(sistema)));
    QStringList messages;
    if (file.open(QIODevice::ReadOnly)) {
        for (const QString& line : QString::fromUtf8(file.readAll()).split("\r\n", Qt::SkipEmptyParts))
            messages << line.section(" -> ", 1);
    }
    return messages;
}

TTestProcess::TTestProcess(const QString& program, const QStringList& arguments)
{
    setProcessChannelMode(ForwardedErrorChannel);
    start(program, arguments);
    Assert(waitForStarted(), "Cannot start " + program);
}

TTestProcess::~TTestProcess()
{
    kill();
    waitForFinished();
}

int TTestProcess::Wait()
{
    waitForFinished();
    return state() == NotRunning && exitStatus() == NormalExit ? exitCode() : -1;
}

int TTestProcess::Terminate()
{
    terminate();
    return Wait();
}
