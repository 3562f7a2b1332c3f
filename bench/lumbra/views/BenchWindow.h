#pragma once

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/run/Splash.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "lumbra/views/startup/Program.h"
#include "platform/rtl/Format.h"
#include "platform/ui/Form.h"

#include <QApplication>
#include <QDir>

constexpr QSize WindowSize(1000, 700);

/// Deferred calls ask for others, and the last of them for painting.
inline void Settle()
{
    for (int round = 0; round < 4; ++round)
        QApplication::processEvents();
}

/// The program with its window on show.
struct TWindow {
    TWindow()
    {
        Program.MainForm().resize(WindowSize);
        Program.MainForm().show();
        Settle();
        FreeSplash();
        Program.MainForm().activateWindow();
        Settle();
    }

    void Trigger(const QString& action) const
    {
        Main.EnableActions();
        Assert(FindAction(Program.MainForm(), action).isEnabled(), action + " is disabled");
        FindAction(Program.MainForm(), action).trigger();
        Settle();
    }

    TLumbraSQLViewModel& Script(const QString& sql) const
    {
        Trigger("acViewSQLTab");
        auto& tab = *CheckedCast<TLumbraSQLViewModel>(Main.GetSelectedViewModel());
        tab.SetSQL(sql);
        Settle();
        return tab;
    }

    TLumbraProgram Program;
    TLumbraMainViewModel& Main = Program.MainViewModel();
};

void CompareDataViews(const TWindow& window, const QDir& folder);
void CompareDesignViews(const TWindow& window);
