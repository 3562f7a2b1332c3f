#include "erp/services/vaultkeep/Retention.h"

#include "tests/erp/services/vaultkeep/Installation.h"

#include <QRegularExpression>

namespace {

class Retention : public TInstallation {
protected:
    Retention()
    {
        AddStation({{"AZURE_DIAS", 2}, {"AZURE_TOTAL", 3}});
        Storage.Intercept([this](const TServerRequest& request, const TTestStorage::TForward& forward) {
            if (request.Method + ' ' + request.Path.section('/', -1) == Refused)
                return THttpResponse{503};
            return WithTheirAges(forward());
        });
    }

    void AddBackup(const QString& base, std::chrono::hours age)
    {
        Storage.Put(Contract + "/1/" + base + ".0001", "part");
        Storage.Put(Contract + "/1/FMD_" + base + ".FMD", base.toUtf8() + ".0001\r\n");
        FAges[base] = age;
    }

    /// Backups of one database, the first of which is the youngest: their names say nothing about their ages.
    void AddSeries(const QString& database, int count, std::chrono::hours youngest)
    {
        for (int number = 0; number < count; ++number)
            AddBackup(database + Stamp(number), youngest + number * 1h);
    }

    static QString Stamp(int number) { return QString("_2024-01-01_08-00-%1").arg(number, 2, 10, QChar('0')); }

    /// The names of the blobs that it deleted.
    QStringList Tick()
    {
        QStringList deleted = Storage.Names(Contract);
        TRetention(Context()).Tick();
        for (const QString& name : Storage.Names(Contract))
            deleted.removeOne(name);
        return deleted;
    }

    static constexpr auto Day = 24h;
    TTestStorage& Storage = UseStorage();
    /// "DELETE name".
    QString Refused;

private:
    /// A real storage dates every blob today.
    THttpResponse WithTheirAges(THttpResponse listing) const
    {
        QString xml = listing.Body;
        for (const auto& [base, age] : FAges.asKeyValueRange()) {
            const QDateTime date = QDateTime::currentDateTimeUtc().addSecs(-std::chrono::seconds(age).count());
            xml.replace(QRegularExpression("(FMD_" + base + "\\.FMD</Name>.*?<Last-Modified>)[^<]*"),
                        "\\1" + date.toString("ddd, dd MMM yyyy HH:mm:ss 'GMT'"));
        }
        listing.Body = xml.toUtf8();
        return listing;
    }

    QMap<QString, std::chrono::hours> FAges;
};

} // namespace

TEST_F(Retention, EachDatabaseKeepsItsTenNewestBackups)
{
    AddSeries("LOJA", 12, 20 * Day);
    AddSeries("RETIRED", 2, 300 * Day);

    EXPECT_THAT(Tick(), ElementsAre("1/FMD_LOJA" + Stamp(10) + ".FMD", "1/FMD_LOJA" + Stamp(11) + ".FMD",
                                    "1/LOJA" + Stamp(10) + ".0001", "1/LOJA" + Stamp(11) + ".0001"));
    EXPECT_THAT(Log(), Contains("AzureDias --> 7. AzureTotal --> 10. AzureAtivos --> 14"));
    EXPECT_THAT(FilesBelow(Backups.Path()), IsEmpty());
}

TEST_F(Retention, OnlyTheOldBackupsOwnPartsGo)
{
    AddBackup("LOJA", 8 * Day + 1h);
    for (const char* base : {"LOJA2", "LOJA.OLD", "A", "B", "C", "D", "E", "F", "G", "H", "I"})
        AddBackup(base, 8 * Day - 1h);
    Storage.Put(Contract + "/1/LOJA.0002", "left by another split");
    Storage.Put(Contract + "/10/LOJA.0001", "of another branch");

    EXPECT_THAT(Tick(), ElementsAre("1/FMD_LOJA.FMD", "1/LOJA.0001", "1/LOJA.0002"));
}

TEST_F(Retention, AFailureNeverLeavesPartsWithoutTheirManifest)
{
    AddSeries("LOJA", 11, 8 * Day - 9h);
    const QString oldest = "LOJA" + Stamp(10);
    AddBackup("LOJA" + Stamp(9), 1h);

    for (const QString& request : {"GET FMD_" + oldest + ".FMD", "DELETE " + oldest + ".0001", "GET " + Contract}) {
        Refused = request;
        EXPECT_THAT(Tick(), IsEmpty()) << request;
    }
    EXPECT_EQ(Log().filter("503").size(), 3);
    Refused.clear();
    EXPECT_EQ(Tick().size(), 2);
}

TEST_F(Retention, TheMostCautiousStationOfABranchDecides)
{
    AddStation({{"PLATAFORMA", 2}, {"AZURE_TOTAL", 11}});
    AddSeries("LOJA", 11, 100 * Day);

    EXPECT_THAT(Tick(), IsEmpty());
}
