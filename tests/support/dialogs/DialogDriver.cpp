#include "tests/support/dialogs/DialogDriver.h"

#include "platform/ui/Control.h"
#include "platform/ui/Modal.h"

#include <QAbstractButton>
#include <QLabel>
#include <QTest>

TDialogDriver::TDialogDriver(std::initializer_list<TStep> steps) : FSteps(steps)
{
    ModalHook().Redirect([this](QDialog& dialog) { return Drive(dialog); });
}

TDialogDriver::~TDialogDriver()
{
    ModalHook().Restore();
    EXPECT_EQ(FSteps.size(), 0U) << "dialogs were expected that never opened";
}

int TDialogDriver::Drive(QDialog& dialog)
{
    QStringList labels;
    for (const QLabel* label : dialog.findChildren<QLabel*>()) {
        if (!label->text().isEmpty())
            labels.append(label->text());
    }
    FTexts.append(labels.join(u'\n'));
    if (FSteps.empty()) {
        ADD_FAILURE() << "unexpected dialog \"" << dialog.windowTitle() << "\": " << FTexts.last();
        return QDialog::Rejected;
    }
    const TStep step = FSteps.front();
    FSteps.pop_front();

    const QPointer<QDialog> alive = &dialog;
    dialog.setModal(true);
    ShowActive(dialog);
    step(dialog);
    if (!alive)
        return QDialog::Rejected;
    EXPECT_FALSE(dialog.isVisible()) << "the dialog \"" << dialog.windowTitle() << "\" was left open";
    dialog.hide();
    return dialog.result();
}

void PressButton(QWidget& form, const QString& caption)
{
    for (QAbstractButton* button : form.findChildren<QAbstractButton*>()) {
        if (StripAccelerators(button->text()) == caption && button->isVisible()) {
            button->click();
            return;
        }
    }
    ADD_FAILURE() << "no button \"" << caption << "\" in \"" << form.windowTitle() << '"';
}

void PressKey(QWidget& form, Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    QTest::keyClick(form.focusWidget() ? form.focusWidget() : &form, key, modifiers);
}

void TypeKeys(QWidget& form, const QString& keys)
{
    static const QHash<QChar, Qt::Key> Named{{u'↵', Qt::Key_Return}, {u'⇥', Qt::Key_Tab},   {u'↓', Qt::Key_Down},
                                             {u'←', Qt::Key_Left},   {u'→', Qt::Key_Right}, {u'⎋', Qt::Key_Escape},
                                             {u'↑', Qt::Key_Up}};
    for (const QChar key : keys) {
        if (!Named.contains(key)) {
            QTest::keyClicks(form.focusWidget(), key);
            continue;
        }
        PressKey(form, Named[key]);
        ProcessEvents();
    }
}

TDialogDriver::TStep Pressing(const QString& caption)
{
    return [caption](QDialog& dialog) { PressButton(dialog, caption); };
}

TDialogDriver::TStep Pressing(Qt::Key key)
{
    return [key](QDialog& dialog) { PressKey(dialog, key); };
}

TDialogDriver::TStep Closing()
{
    return [](QDialog& dialog) { dialog.close(); };
}

void ShowActive(QWidget& window)
{
    window.show();
    window.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
}
