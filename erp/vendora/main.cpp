#include "erp/desktop/DesktopMode.h"
#include "erp/vendora/Vendora.h"
#include "erp/vendora/adapters/nuvende/Token.h"

int main(int argc, char** argv)
{
    const auto setUp = [](TServiceThread& thread) {
        SetUpVendora(thread, {.Versao = PROGRAM_VERSION, .Revisao = PROGRAM_REVISION});
    };
    const auto showToken = [](TServiceWindow& window) {
        // Its end is enough to tell one token from another, and safe on a shared screen.
        const QString token = TArqIni::GetToken();
        window.ShowMessage(token.isEmpty() ? "Nenhum token"
                                           : "Token: …" + token.last(std::min<qsizetype>(token.size() / 2, 4)));
        window.ShowMessage(TArqIni::GetFileName());
    };
    return RunServiceOrDesktop(
        argc, argv, {TEnumSistema::Vendora, PROGRAM_VERSION, PROGRAM_DESCRIPTION}, {setUp},
        {.Buttons = {{"&Executar agora", &TServiceWindow::TickNow}, {"&Token Nuvende", showToken}},
         .HoldTimers = true});
}
