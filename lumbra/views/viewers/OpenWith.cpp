#include "lumbra/views/viewers/OpenWith.h"

#include "lumbra/ui/forms/DialogForm.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QBoxLayout>
#include <QDesktopServices>
#include <QFile>
#include <QListWidget>
#include <QMimeDatabase>
#include <QUrl>

#include <gio/gio.h>

namespace {

struct TUnref {
    void operator()(void* object) const { g_object_unref(object); }
};
using TProgram = std::unique_ptr<GAppInfo, TUnref>;

std::vector<TProgram> ProgramsFor(const QString& mimeType)
{
    std::vector<TProgram> programs;
    GList* list = g_app_info_get_all_for_type(mimeType.toUtf8().constData());
    for (const GList* entry = list; entry; entry = entry->next)
        programs.emplace_back(static_cast<GAppInfo*>(entry->data));
    g_list_free(list);
    return programs;
}

/// Null after Cancel.
GAppInfo* ChooseProgram(const std::vector<TProgram>& programs)
{
    TDialogForm form(Localize("Open with..."));
    auto* list = new QListWidget(&form);
    for (const TProgram& program : programs)
        list->addItem(QString::fromUtf8(g_app_info_get_display_name(program.get())));
    list->setCurrentRow(0);
    list->setFocus();
    ConnectGuarded(list, &QListWidget::itemDoubleClicked, &form, [&form] { form.SetModalResult(mrOk); });
    form.Content().addWidget(list);
    form.AddOkAndCancel();
    return form.ShowModal() == mrOk ? programs.at(size_t(list->currentRow())).get() : nullptr;
}

void Launch(GAppInfo& program, const QString& fileName)
{
    const std::unique_ptr<GFile, TUnref> file(g_file_new_for_path(QFile::encodeName(fileName).constData()));
    GList files{file.get(), nullptr, nullptr};
    GError* error = nullptr;
    if (g_app_info_launch(&program, &files, nullptr, &error))
        return;
    const QString cause = QString::fromUtf8(error->message);
    g_error_free(error);
    throw Exception(Localize("Could not start %s: %s", g_app_info_get_display_name(&program), cause));
}

} // namespace

void OpenInDefaultProgram(const QString& fileName)
{
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(fileName)))
        throw Exception(Localize("No program could be started for %s", fileName));
}

void OpenInChosenProgram(const QString& fileName)
{
    const QString mimeType = QMimeDatabase().mimeTypeForFile(fileName).name();
    const std::vector<TProgram> programs = ProgramsFor(mimeType);
    if (programs.empty())
        throw Exception(Localize("No program is installed for files of type %s", mimeType));
    if (GAppInfo* program = ChooseProgram(programs))
        Launch(*program, fileName);
}
