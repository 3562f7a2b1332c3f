#pragma once

#include "lumbra/core/files/Encoding.h"

#include <QStringList>

/// The files in which untitled scripts wait for the next start, in the order of their numbers.
QStringList ListUntitledScripts();

/// Unlike Trim, this copies nothing.
bool IsBlankText(QStringView text);

/// The file behind one SQL tab. An untitled tab may have one too, in the program's own folder; several running
/// programs share that folder, so such a file is only replaced or deleted while it holds what this tab last saw.
/// Failures raise and name the file. Main thread only.
class TScriptFile {
public:
    /// Empty for an untitled script.
    const QString& GetFileName() const { return FFileName; }
    /// Empty only when the script has no file at all.
    const QString& GetStoredFileName() const { return FFileName.isEmpty() ? FUntitledFile : FFileName; }
    const TEncoding& GetEncoding() const { return FEncoding; }
    /// Saving there would replace a table, a picture or whatever else was opened here by mistake.
    bool WouldDamage(const QString& fileName) const;
    /// It is the script's own file, and no longer holds what was last read or written here.
    bool HasChanged(const QString& fileName) const;

    QString Load(const QString& fileName);
    void Save(const QString& text, const QString& fileName);
    /// A blank text gets no file.
    void SaveUntitled(const QString& text);
    void DeleteUntitledFile();

private:
    bool IsOwnFile(const QString& fileName) const;
    bool OwnsUntitledFile() const;

    QString FFileName;
    /// Of what that file held when it was last read or written.
    size_t FFileDigest = 0;
    TEncoding FEncoding = TEncoding::UTF8();
    /// That file is named as a script and held nothing but text, or the user has saved his script there.
    bool FHoldsScript = true;
    QString FUntitledFile;
    /// What that file held when it was last read or written, with its keys in plain.
    QString FUntitledText;
    /// The file was written before its keys were protected.
    bool FHoldsPlainKeys = false;
};
