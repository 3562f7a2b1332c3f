#include "platform/ui/FileDialog.h"

#include <QAbstractItemView>
#include <QChildEvent>
#include <QCompleter>
#include <QCoreApplication>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QMimeDatabase>

namespace {

/// Tells the kind of a file by its name alone. The model asks from a thread of its own.
class TIconsByName : public QFileIconProvider {
public:
    using QFileIconProvider::icon;

    QIcon icon(const QFileInfo& file) const override
    {
        if (file.isDir())
            return QFileIconProvider::icon(file);
        const QMimeType kind = KindOf(file);
        const QIcon known = QIcon::fromTheme(kind.iconName(), QIcon::fromTheme(kind.genericIconName()));
        return known.isNull() ? icon(File) : known;
    }

    QString type(const QFileInfo& file) const override
    {
        if (!file.isFile())
            return QFileIconProvider::type(file);
        const QMimeType kind = KindOf(file);
        return kind.comment().isEmpty() ? kind.name() : kind.comment();
    }

private:
    static QMimeType KindOf(const QFileInfo& file)
    {
        return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    }
};

} // namespace

/// Lives while Qt's constructor runs, which already lists the last folder, or would have the desktop's dialog do so.
class TFileDialog::TPreparation : public QObject {
public:
    TPreparation()
    {
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
        QCoreApplication::instance()->installEventFilter(this);
    }

    ~TPreparation() override { QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs, FHadNoNativeDialogs); }

protected:
    /// The dialog's model is complete, and has listed nothing, when the first control follows it.
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        static TIconsByName& icons = *new TIconsByName; // used by the models' threads until the very end
        if (event->type() == QEvent::ChildAdded) {
            if (auto* files = watched->findChild<QFileSystemModel*>({}, Qt::FindDirectChildrenOnly))
                files->setIconProvider(&icons);
        }
        return false;
    }

private:
    const bool FHadNoNativeDialogs = QCoreApplication::testAttribute(Qt::AA_DontUseNativeDialogs);
};

TFileDialog::TFileDialog(const QString& title, const QString& folder) : TFileDialog(title, folder, TPreparation()) {}

TFileDialog::TFileDialog(const QString& title, const QString& folder, const TPreparation&)
    : QFileDialog(nullptr, title, folder)
{
    setOption(DontUseNativeDialog);
    findChild<QLineEdit*>("fileNameEdit")->completer()->popup()->installEventFilter(this);
}

/// The list of suggestions has the keyboard while it is open, and passes on what is typed. But it would tell the input
/// method that it takes no text, and accents would be lost: the field answers in its place.
bool TFileDialog::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::InputMethodQuery)
        return QFileDialog::eventFilter(watched, event);
    return QCoreApplication::sendEvent(static_cast<QWidget*>(watched)->focusProxy(), event);
}
