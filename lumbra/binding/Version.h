#pragma once

#include <QString>

/// What a program file says about itself.
struct TVersion {
    QString FileName;
    QString CompanyName;
    QString FileDescription;
    /// Major, minor, release and build number, with dots between them.
    QString FileVersion;
    QString InternalName;
    QString LegalCopyright;
    QString LegalTradeMarks;
    QString OriginalFilename;
    QString ProductName;
    QString ProductVersion;
    QString Comments;
    QString Language;
};

/// Files carry no version texts on this system: those of the running program are compiled in, and for any
/// other file all of them are empty.
TVersion GetFileVersionInfo(const QString& fileName);
