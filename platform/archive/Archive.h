#pragma once

#include "platform/rtl/Exceptions.h"

/// An archive could not be read or written, for a reason that says nothing about its content.
/// Failures of the files underneath, such as a full disk, raise EStreamError instead.
class EArchiveError : public Exception {
public:
    using Exception::Exception;
};

/// The content itself is broken: trying again cannot help.
class EArchiveDamaged : public EArchiveError {
public:
    using EArchiveError::EArchiveError;
};

/// The content is encrypted, and the password is missing or wrong. The formats cannot tell that from damage.
class EArchivePassword : public EArchiveError {
public:
    using EArchiveError::EArchiveError;
};

/// An item's path with "/" between its parts. Raises EArchiveError when it could lead out of the target folder.
QString CheckedItemPath(const QString& path);

/// Links are never extracted: a later item could be written through one to any place.
[[noreturn]] void RefuseLink(const QString& path);
