#pragma once

#include "lumbra/core/files/FileNotification.h"
#include "lumbra/ui/controls/Picture.h"

#include <QTemporaryDir>
#include <QTimer>

/// How the files of one picture format are named and offered.
struct TPictureFileType {
    /// In capitals, as the status bar shows it.
    const char* Name;
    const char* Description;

    QString Extension() const { return u'.' + QString(Name).toLower(); }
};

/// JPEG for a format that is unknown.
TPictureFileType FileTypeOf(TImageFormat format);

/// The temporary file through which other programs show and change a viewer's picture. It lies in a folder of its
/// own, which goes with this object. The viewer owns it. Main thread only.
class TPictureFile : public TObject {
    Q_OBJECT
public:
    TPictureFile();

    /// Another program has saved this picture into the file.
    TMethodOf<const TPicture&> OnChanged;

    /// The name of a file with that picture, or with a blank one in place of none. It is watched from now on.
    QString Provide(const TPicture& picture);

private:
    void Reload();

    std::optional<QTemporaryDir> FFolder;
    QString FFileName;
    /// What the file held when it was last written or loaded.
    QByteArray FKnownBytes;
    TZentFileNotification FNotif;
    QTimer FTimer;
};
