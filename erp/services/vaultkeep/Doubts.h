#pragma once

// What speaks against an archive that is sound in itself, such as that it may hold a stale copy of the database. The
// text lies in a file beside the archive, where it outlives the reports that go out before the archive has arrived,
// and where whoever restores from that folder sees it. Failures raise EStreamError.

#include <QString>

#include <optional>

void RecordDoubt(const QString& archive, const QString& doubt);
std::optional<QString> DoubtAbout(const QString& archive);
/// Once the archive has been deleted.
void ForgetDoubt(const QString& archive);
