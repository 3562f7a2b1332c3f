#include "erp/vendora/orders/Trace.h"

TOrderTexts WithUsualTexts(TOrderTexts texts)
{
    using enum TOrderEvent;
    texts.insert({
        {Listed, {"Encontrados %s pedidos para importar"}},
        {BuyerFound, {"Colaborador %s encontrado"}},
        {BuyerUnknown, {"Colaborador %s não encontrado, iniciando a importação"}},
        {BuyerBeginning, {"Iniciando o cadastro do colaborador"}},
        {PersonWritten,
         {"Iniciando max", "max open", "max: %s", "max finalizou", "max colaborador: %s", "Aplicado colaborador"}},
        {CompanyLinkWritten, {"Aplicado colaborador empresa"}},
        {CustomerWritten, {"Aplicado cliente"}},
        {BuyerRegistered, {"Colaborador codigo: %s"}},
        {BuyerFailed,
         {"Erro: %s", "Erro ao gravar colaborador: %s", "RollbackFreeAndNil executado 3 ", "antes raise "}},
        {Committed, {"Preparando CommitFreeAndNil 1 ", "executado comitado 1 "}},
        {RolledBack, {"Preparando roll back 1 ", "RollbackFreeAndNil executado 1 "}},
        {Interrupted, {"Preparando roll back 2 "}},
    });
    return texts;
}
