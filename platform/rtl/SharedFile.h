#pragma once

#include <QFile>

/// Those by which this process has the file open; none for a file that has only taken the name of an open one.
QList<int> GetOpenDescriptors(const QString& fileName);

/// A file to read that somebody has chosen, so it may be a database that this process has open. On Linux a process
/// loses all its locks on a file when it closes any descriptor of it. So the one used here stays open for as long as
/// there are others, and serves the next reader. Any thread.
class TSharedFile : public QFile {
public:
    explicit TSharedFile(const QString& fileName) : QFile(fileName) {}
    ~TSharedFile() override;

    using QFile::open;
    bool open(OpenMode mode) override;
    void close() override;
    QString fileName() const override;

private:
    QString FName;
    int FDescriptor = -1;
};
