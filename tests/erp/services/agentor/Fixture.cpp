#include "tests/erp/services/agentor/Fixture.h"

#include "erp/foundation/models/Properties.h"

#include <QJsonArray>

Agentor::Agentor()
{
    Home.Set(Setting::AgentorUser, "app");
    Home.Set(Setting::AgentorPassword, "transport");
    Home.AddProgram(TEnumSistema::Agentor);
    Home.AddStation({{"FILIAL", 2}, {"PLATAFORMA", 5}, {"REPRESENTANTE", "S"}});
    Home.AddStation(Firebird.Server(), Path, {{"REPRESENTANTE", "S"}, {"PORTA_REPRESENTANTE", Port}});
    Run("insert into COLABORADOR (COL_COD, COL_APE) values (3, 'REP');"
        "insert into REPRESENTANTE values (1, 3, 'SP, PR', 2, 5.5);"
        "insert into REPRESENTANTEPREPOSTO values (1, 3, 1, 'pw', 1, 'S', 'N', null, 'S');"
        "insert into REPRESENTANTEDISPOSITIVO (RDS_EMP, RDS_REP, RDS_PRR, RDS_COD, RDS_UAP) values (1, 3, 1, 12, 44);"
        "insert into REPRESENTANTEEMPRESAPAUTA values (1, 1, 3, 1, 'S')");
}

void Agentor::Start()
{
    // Another test may take the port before the server does.
    for (int attempt = 0; !FService && attempt < 5; ++attempt) {
        Port = FreeLoopbackPort();
        Home.DM().SQLiteConnection.Run("update ESTACAO set PORTA_REPRESENTANTE = :PORT", {{"PORT", Port}});
        FThread.reset();
        FFrame = Home.CreateFrame(TEnumSistema::Agentor);
        // Firebird counts a wait in whole seconds of the clock, so a patience of one may be over at once.
        FService.emplace(FThread.emplace(*FFrame), std::chrono::seconds(2)).ServiceStart();
        if (!Home.Log(TEnumSistema::Agentor).contains("Servidor iniciado --> True"))
            FService.reset();
    }
}

QString Agentor::Url(const QString& call) const
{
    return QString("http://127.0.0.1:%1/datasnap/rest/tservermethods1/").arg(Port) + call;
}

THttpResponse Agentor::Send(const QString& call, const QByteArray& body, const THttpHeaders& headers) const
{
    THttpClient client;
    client.BasicAuthentication = {"app", "transport"};
    return client.Send({body.isEmpty() ? "GET" : "POST", Url(call), headers, body});
}

QJsonValue Agentor::Call(const QString& call, const QByteArray& body)
{
    Start();
    const THttpResponse reply = Send(call, body);
    EXPECT_EQ(reply.Status, 200) << call << ' ' << reply.Body.toStdString();
    return JsonOf(reply.Body)["result"];
}

QStringList Agentor::Rows(const QString& call, const QString& columns)
{
    const QJsonArray outputs = Call(call).toArray();
    const QJsonValue table = outputs.at(outputs.size() - 1);
    if (!table.isObject())
        return {"Erro: " + outputs.at(outputs.size() - 2).toString()};
    const QStringList names = columns.isEmpty() ? JsonLines(table["table"], "0") : columns.split(' ');
    QStringList rows;
    for (qsizetype row = 0; row < table[names.first()].toArray().size(); ++row) {
        QStringList values;
        for (const QString& name : names)
            values << (table[name][row].isNull() ? "-" : table[name][row].toVariant().toString());
        rows << values.join(' ');
    }
    return rows;
}

QString ItemPairs(int produto, const QString& price, const QList<int>& quantities)
{
    QString pairs = QString(R"("PEI_PRO":%1,"PEI_GRD":"1","PEI_PRU":%2,"PEI_QTD":"%3")")
                        .arg(produto)
                        .arg(price)
                        .arg(std::accumulate(quantities.begin(), quantities.end(), 0));
    for (int size = 1; size <= SizeCount; ++size)
        pairs += QString(R"(,"%1":"%2")").arg(SizeColumn("PEI_Q", size)).arg(quantities.value(size - 1));
    return pairs;
}

QByteArray Upload(int number, const QString& pairs)
{
    return QString(R"([{"CLI_TIP":"CPF","CLI_INF":"123.456.789-01","CLI_RAZ":"joão d'ávila","CLI_MUN":"2"},)"
                   R"({"PED_COD":"%1","PED_REP":"3","PED_RDS":"12","PED_ORI":"9","PED_DTE":"2024-03-20"},{%2}])")
        .arg(QString::number(number), pairs)
        .toUtf8();
}
