// Shows every control and dialog. With --shots it goes through the looks by itself and saves a picture of each
// window; QT_SCALE_FACTOR chooses the scale.

#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/forms/DialogServices.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/LookAndFeel.h"
#include "platform/ui/Modal.h"
#include "tests/gallery/Gallery.h"
#include "tests/support/Testing.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QDir>

namespace {

void TakeShots(TGalleryForm& form, const QDir& folder)
{
    folder.mkpath(".");
    QString name;
    const auto save = [&](QWidget& window) {
        window.show();
        ProcessEvents();
        if (!window.grab().save(folder.filePath(name + ".png")))
            throw EStreamError("Cannot save " + folder.filePath(name));
    };
    ModalHook().Redirect([&](QDialog& dialog) {
        save(dialog);
        return QDialog::Rejected;
    });
    for (const QString look : {"Light", "Dark", "Standard", "Native"}) {
        form.findChild<TZentComboBox*>("Looks")->SetText(look);
        for (int page = 0; page < form.Pages().count(); ++page) {
            form.Pages().setCurrentIndex(page);
            name = look + "-Main" + QString::number(page);
            save(form);
        }
        for (const TSampleDialog& dialog : SampleDialogs()) {
            name = look + "-" + dialog.Name;
            dialog.Show();
        }
    }
    ModalHook().Restore();
}

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    const QCommandLineOption shots("shots", "Save pictures of all windows into <folder> and end.", "folder");
    const QCommandLineOption fontSize("font-size", "The main form's font in <points>.", "points");
    QCommandLineParser options;
    options.addHelpOption();
    options.addOptions({shots, fontSize});
    options.process(application);

    const auto services = RegisterUIServices();
    TLookAndFeel look;
    TGalleryForm form(look);
    if (options.isSet(fontSize))
        form.GetFont()->SetSize(options.value(fontSize).toInt());
    form.show();
    if (!options.isSet(shots))
        return QApplication::exec();

    int failures = 0;
    SetExceptionHandler([&](const Exception& failure) {
        qCritical("%s", failure.what());
        ++failures;
    });
    Guard([&] { TakeShots(form, options.value(shots)); });
    ProcessEvents();
    SetExceptionHandler(nullptr);
    return failures;
}
