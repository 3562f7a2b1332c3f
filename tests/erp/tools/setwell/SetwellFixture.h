#pragma once

#include "erp/tools/setwell/Principal.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/tools/ToolUser.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

/// An installation whose central service lists vaultkeep and corvane, and confirms every registration.
class TSetwellFixture : public testing::Test {
protected:
    TSetwellFixture()
    {
        Central.StoreIn(Home.Settings());
        Central.Answer("GetListagemVezovuvo",
                       QList<AzureVersaoSistema>{{.sistema = 1, .descricao = "SETWELL"},
                                                 {.sistema = 2, .descricao = "VAULTKEEP", .servicoWindows = "S"},
                                                 {.sistema = 3, .descricao = "CORVANE", .servicoWindows = "S"}});
        Central.Handle(Registration, [](const TCentralCall& call) {
            auto record = call.Parameter<AzureEstacaoBackup>("parametro");
            record.erro = "OK";
            return record;
        });
    }

    /// Opened at the first call; it has the keyboard after each.
    TFrmPrincipal& Window()
    {
        if (!FWindow)
            FWindow.emplace(Home.Settings(), TToolVersion{"21.009.01", "23556"});
        ShowActive(*FWindow);
        ProcessEvents();
        return *FWindow;
    }

    void Press(Qt::Key key)
    {
        PressKey(Window(), key);
        ProcessEvents();
    }

    QStringList Monitored() { return Home.Column("SELECT SISTEMA FROM SERVICO WHERE MONITORAR = 'S' ORDER BY CODIGO"); }

    static inline const QString Registration = "SetAzureEstacaoBackup";

    TTestHome Home;
    TFakeCentralService Central;

private:
    std::optional<TFrmPrincipal> FWindow;
};
