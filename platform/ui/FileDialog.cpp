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
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    // A real popup takes the keyboard for itself: accents and words that are being composed would be lost.
    name->completer()->popup()->setParent(this, Qt::ToolTip);
    name->installEventFilter(this);
}

bool TFileDialog::eventFilter(QObject* watched, QEvent* event)
{
    QWidget* suggestions = static_cast<QLineEdit*>(watched)->completer()->popup();
    if (suggestions->isVisible() && event->type() == QEvent::FocusOut)
        suggestions->hide();
    if (!suggestions->isVisible() || event->type() != QEvent::KeyPress)
        return QFileDialog::eventFilter(watched, event);
    // The completer waits for keys there, and hands on to the field what it doesn't need.
    QCoreApplication::sendEvent(suggestions, event);
    event->accept();
    return true;
}
