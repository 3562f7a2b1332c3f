#include "tests/support/files/TestFiles.h"

#include "platform/rtl/Streams.h"

#include <QDateTime>
#include <QDirIterator>
#include <QProcess>
#include <QRandomGenerator>

#include <csignal>

QByteArray RandomBytes(qsizetype size, quint32 seed)
{
    QList<quint32> words(size / sizeof(quint32) + 1);
    QRandomGenerator(seed).fillRange(words.data(), words.size());
    return {reinterpret_cast<const char*>(words.constData()), size};
}

QStringList FilesBelow(const QString& folder)
{
    QStringList files;
    for (QDirIterator walk(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); walk.hasNext();)
        files.append(QDir(folder).relativeFilePath(walk.next()));
    files.sort();
    return files;
}

void AgeFile(const QString& fileName, std::chrono::seconds age)
{
    QFile file(fileName);
    OpenFile(file, QIODevice::ReadOnly);
    Assert(file.setFileTime(QDateTime::currentDateTimeUtc().addSecs(-age.count()), QFile::FileModificationTime));
}

QByteArray RunTool(const QString& program, const QStringList& arguments, const QString& folder)
{
    QProcess tool;
    tool.setWorkingDirectory(folder);
    tool.start("env", QStringList{"LC_ALL=C.UTF-8", program} + arguments);
    tool.closeWriteChannel();
    if (!tool.waitForFinished(-1) || tool.exitStatus() != QProcess::NormalExit || tool.exitCode() != 0)
        throw Exception(program + " failed: " + tool.readAllStandardError());
    return tool.readAllStandardOutput();
}

TFullDisk::TFullDisk(qint64 limit)
{
    std::signal(SIGXFSZ, SIG_IGN);
    Assert(getrlimit(RLIMIT_FSIZE, &FFormer) == 0);
    const rlimit tight{static_cast<rlim_t>(limit), FFormer.rlim_max};
    Assert(setrlimit(RLIMIT_FSIZE, &tight) == 0);
}

TFullDisk::~TFullDisk()
{
    setrlimit(RLIMIT_FSIZE, &FFormer);
}
