#pragma once

// A large file travels as numbered parts ("BASE.0001", "BASE.0002", ...) and a manifest that names them, one a line.
// A backup is complete when its manifest exists and every part that it names. Failures raise EStreamError.

#include <QStringList>

/// What the parts of a file are named after: its name without the folder and the last extension.
QString BaseNameOf(const QString& fileName);
/// "FMD_BASE.FMD".
QString ManifestName(const QString& base);
/// Of a manifest's file name, the base; empty for any other name.
QString BaseOfManifest(const QString& name);
/// Only the base, "." and digits count: "LOJA2.0001" is no part of "LOJA".
bool IsPartName(const QString& name, const QString& base);
/// The names of the parts. A manifest may come from anywhere, so one that is empty or names a path is refused.
QStringList ReadManifest(const QString& fileName);

/// Splits a file into the existing folder `pathDestino`, with "FMD_BASE.FMD" as the manifest, and gives the paths of
/// the parts in order, then the manifest's. All of them are safely on the disk then; after a failure none is left.
/// An empty file gives one empty part; more than 65,535 parts are refused.
QStringList DivideArquivo(const QString& fileName, qint64 sizeofFiles, const QString& pathDestino);
/// The same, beside the file and with "BASE.fmd" as the manifest: the layout of a file that is no backup.
QStringList SplitLocalFile(const QString& fileName, qint64 sizeofFiles);

/// Joins the parts that the manifest beside the first part names; without a manifest, all numbered parts there.
/// A missing part raises. The target gets its name only when it is complete.
void JuntarArquivos(const QString& firstPart, const QString& target);
