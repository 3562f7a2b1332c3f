#include "lumbra/ui/forms/Printing.h"

#include "platform/rtl/Localize.h"

#include <pwd.h>
#include <unistd.h>

QString GetUserName()
{
    if (const passwd* user = getpwuid(geteuid()))
        return QString::fromLocal8Bit(user->pw_name);
    // Users of containers often have no entry.
    if (const QString name = qEnvironmentVariable("LOGNAME", qEnvironmentVariable("USER")); !name.isEmpty())
        return name;
    throw Exception(Localize("The system has no name for user %d", geteuid()));
}

Printing::SynEdit::TZentPrintManager::TZentPrintManager()
{
    constexpr int DefaultSize = 0;
    constexpr int SmallPrint = 6;
    Header = {{1, Qt::AlignLeft, DefaultSize, "$TITLE$"},
              {1, Qt::AlignRight, DefaultSize, Localize("Page: $PAGENUM$ of $PAGECOUNT$")},
              {2, Qt::AlignRight, SmallPrint, Localize("Print Date: $DATE$. Time: $TIME$")}};
    Footer = {{1, Qt::AlignRight, DefaultSize, "$PAGENUM$/$PAGECOUNT$"},
              {1, Qt::AlignLeft, SmallPrint, Localize("Printed by ") + GetUserName()}};
}
