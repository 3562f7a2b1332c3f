#pragma once

// Fetching backups from the cloud storage. These block, and never change what lay in the folder before, but for a
// former download of the same backup.

#include "erp/foundation/cloud/Azure.h"
#include "platform/rtl/Exceptions.h"

#include <QTemporaryDir>

/// The backup is not whole in the storage; the message says so in full.
class EBackupIncompleto : public Exception {
public:
    using Exception::Exception;
};

/// A new folder inside that one, named after `purpose`, which goes away with the object. Raises EStreamError.
QTemporaryDir NewSubfolder(const QString& folder, const QString& purpose);

/// Leaves the joined archive and its manifest in the folder, and answers the archive's path.
QString BaixarBackup(TAzure& azure, const TCloudFile& manifest, const QString& folder,
                     const TAzure::TProgressHandler& progress = {});

/// Unpacks one archive into a new subfolder, which stays, and answers that.
QString BaixarEDescompactar(TAzure& azure, const TCloudFile& archive, const QString& folder);
