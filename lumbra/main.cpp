#include "lumbra/views/startup/Program.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Display.h"

#include <QApplication>
#include <QLocale>

#include <clocale>
#include <cstdio>

/// Qt writes the numbers of French-speaking Switzerland as in France, and those of Cuba as in Mexico. The desktops and
/// spreadsheets there have the other decimal sign: they take an amount with this one for a text, and 1.800 would be
/// stored as 1.8. The locales that stand in have the same currency sign.
static void AdoptNumbersOfDesktop()
{
    const QLocale user;
    if (user.language() == QLocale::French && user.territory() == QLocale::Switzerland)
        QLocale::setDefault(QLocale(QLocale::German, QLocale::Switzerland));
    if (user.territory() == QLocale::Cuba)
        QLocale::setDefault(QLocale(QLocale::Spanish, QLocale::Argentina));
}

int main(int argc, char** argv)
{
    if (!HasDisplay()) {
        std::fputs("lumbra needs a graphical desktop to open its window, and there is no display.\n", stderr);
        return EXIT_FAILURE;
    }
    const QApplication application(argc, argv);
    // Qt has taken the locale from the environment, and ODBC drivers would write numbers with its decimal sign.
    std::setlocale(LC_NUMERIC, "C");
    AdoptNumbersOfDesktop();
    QApplication::setDesktopFileName("lumbra");
    SetExceptionHandler(ReportFailure);
    try {
        return TLumbraProgram().Run();
    } catch (const std::exception& failure) {
        std::fprintf(stderr, "lumbra cannot start: %s\n", failure.what());
        ReportFailure(Exception(ExceptionMessage(failure)));
        return EXIT_FAILURE;
    }
}
