#pragma once

#include "erp/services/vaultkeep/StepContext.h"
#include "tests/support/azurite/TestStorage.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/files/TestFiles.h"

using namespace std::chrono_literals;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

inline constexpr qsizetype MegaByte = 1024 * 1024;

MATCHER_P(HasText, text, "contains " + QString(text).toStdString())
{
    return arg.contains(text);
}

/// An installation with one backup folder and a central service, in which a test calls the steps' ticks itself.
class TInstallation : public testing::Test {
protected:
    TInstallation();

    /// Made at the first call, with the settings as they are then. Its clock is Clock.
    TStepContext& Context();
    /// Starts a real storage as the account of the stations' contracts. Must precede Context.
    TTestStorage& UseStorage();

    /// A station of "LOJA.FDB" with parts of 1 MB that backs up into Backups; no server listens on its port.
    TModelEstacao AddStation(const QVariantMap& columns = {});
    /// `days` are columns of HORARIO.
    void AddSchedule(const QString& hora, const QStringList& days, int filial = 1);
    /// A sound archive of a little more than that size in the backup folder; gives its path.
    QString AddArchive(const QString& name, qsizetype size = 1000);

    /// Makes that kind of statement fail, "INSERT ON ARQUIVO" say, until Mend.
    void Break(const QString& statement);
    void Mend();

    /// SINCRONIZADO and DIVIDIDO of each archive: "NS".
    QStringList States();
    QStringList Fragments() const { return FilesBelow(Backups.Path("fragmento")); }
    QStringList Log() const { return Home.Log(TEnumSistema::Vaultkeep); }
    QList<AzureTorvaleBackup> Reports() const;
    /// The log of each report that has the error flag.
    QStringList ReportedErrors() const;

    static inline const QString Contract = "12342019";

    TTestHome Home;
    TTempFolder Backups;
    TFakeCentralService Central;
    /// Invalid for the real time.
    QDateTime Clock;

private:
    std::optional<TTestStorage> FStorage;
    TRunLogs FRunLogs;
    std::unique_ptr<TServiceFrame> FFrame;
    std::optional<TServiceThread> FThread;
    std::optional<TStepContext> FContext;
};
