#include "bench/support/Comparison.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/PendingFile.h"
#include "platform/system/Processes.h"

#include <QCoreApplication>
#include <QRandomGenerator>
#include <QTemporaryDir>

namespace {

constexpr qint64 MegaByte = 1024 * 1024;

void Run(const QString& program, const QStringList& arguments)
{
    TCommand{.Program = program, .Arguments = arguments, .Limit = std::nullopt}.RunChecked();
}

void WriteFile(const QString& fileName, qint64 size, const std::function<QByteArray()>& nextBytes)
{
    TPendingFile file(fileName, "data");
    while (file.File().pos() < size)
        file.Write(nextBytes());
    file.Commit();
}

/// Compresses about as well as the rows in a backup.
QByteArray SomeRecords()
{
    static QRandomGenerator random(1);
    QString records;
    for (int row = 0; row < 1000; ++row)
        records +=
            Format("%d;2024-%.2d-%.2d;CALCA JEANS %d;%d.90;%x\n", random.bounded(1'000'000), random.bounded(1, 13),
                   random.bounded(1, 29), random.bounded(500), random.bounded(300), random.generate64());
    return records.toLatin1();
}

// Ours wait until their files are on the disk, so the copy is made to wait too.
void CompareSplittingAndJoining()
{
    const QTemporaryDir folder;
    const QString archive = folder.filePath("LOJA.ZIP");
    const QString whole = folder.filePath("whole");
    const QString parts = folder.filePath("parts");
    WriteFile(archive, ScaledSize(2048 * MegaByte), [block = SomeRecords()] { return block; });
    const auto split = [&] { DivideArquivo(archive, 4 * MegaByte, parts); };
    const auto copy = [&] {
        Run("cp", {"--reflink=never", archive, whole});
        FlushToDisk(whole);
    };
    const auto clear = [&] {
        QFile::remove(whole);
        QDir(parts).removeRecursively();
        CreateFolder(parts);
    };

    Compare({"Backup: split 2 GB / cp, flushed", split, copy, clear, 3, TComparison::TClock::Wall});
    clear();
    split();
    Compare({"Backup: join 2 GB / cp, flushed", [&] { JuntarArquivos(parts + "/LOJA.0001", whole); }, copy,
             [&] { QFile::remove(whole); }, 3, TComparison::TClock::Wall});
}

void ComparePacking()
{
    const QTemporaryDir folder;
    const TModelEstacao estacao{.ArquivoFDB = "LOJA.FDB", .DiretorioBKP = folder.path()};
    WriteFile(ArquivoFBK(estacao), ScaledSize(300 * MegaByte), SomeRecords);
    Compare({.Name = "Backup: pack 300 MB / 7z a -mx=5 -mmt=2",
             .Ours = [&] { Compactar7Zip(estacao); },
             .Reference =
                 [&] {
                     Run("7z", {"a", "-mx=5", "-mmt=2", folder.filePath("reference.7z"), ArquivoFBK(estacao)});
                 },
             .Rounds = 1});
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    CompareSplittingAndJoining();
    ComparePacking();
}
