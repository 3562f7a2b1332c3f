#pragma once

#include <QFileDevice>
#include <QStringList>

#include <optional>

/// A UTF-8 file of "[section]" and "key=value" lines; ";" and "#" begin comment lines. Names ignore case,
/// values are taken as they stand (QSettings would split them at commas and eat backslashes).
/// The file is read once; a missing one is empty, an unreadable one raises EStreamError.
class TIniFile {
public:
    explicit TIniFile(QString fileName);

    /// Section and key of every entry, in the file's order.
    QList<std::pair<QString, QString>> Keys() const;
    QString ReadString(const QString& section, const QString& key, const QString& fallback = {}) const;
    /// Takes 1 and 0 as well as true and false.
    bool ReadBool(const QString& section, const QString& key, bool fallback) const;

    /// Changes the text in memory. A value with a line break raises EConvertError.
    void WriteString(const QString& section, const QString& key, const QString& value);
    /// What UpdateFile writes.
    QByteArray Content() const { return (FLines.join(u'\n') + u'\n').toUtf8(); }
    /// Writes the file; comments and order stay as they were.
    void UpdateFile(std::optional<QFileDevice::Permissions> permissions = std::nullopt) const;

private:
    struct TPlace {
        std::optional<qsizetype> KeyLine;
        /// The line after the section's last entry.
        std::optional<qsizetype> SectionEnd;
    };

    TPlace Find(const QString& section, const QString& key) const;

    QString FFileName;
    QStringList FLines;
};
