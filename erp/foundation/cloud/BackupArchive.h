#pragma once

// A backup is kept as a 7z archive with one item, although its name ends in ".ZIP".
// Failures raise as in T7zInArchive and T7zOutArchive.

#include "erp/foundation/config/Estacao.h"
#include "platform/archive/SevenZip.h"

/// Where the station's database is backed up to: "LANTIX.FBK" in its backup folder.
QString ArquivoFBK(const TModelEstacao& estacao);

/// Packs that file into a new archive beside it, "LANTIX_2024-01-31_08-00-00.ZIP", and gives the archive's path.
/// A missing or empty file is refused: its archive would pass every later check as a good backup.
QString Compactar7Zip(const TModelEstacao& estacao, const T7zProgressHandler& onProgress = {});
/// Of an archive's base name, what precedes our time stamp; empty for a name without one.
QString SistemaDoArquivo(const QString& base);

/// Extracts every item into that folder, where it replaces a file of its name.
void Descompactar7Zip(const QString& arquivo, const QString& pasta);
/// The path that Descompactar7Zip gives the last file of the archive; the folder alone when there is none.
QString NomeArquivo7Zip(const QString& arquivo, const QString& pasta);
