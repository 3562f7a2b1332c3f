#include "erp/foundation/DataModulo.h"
#include "erp/foundation/Sistema.h"

#include <QCoreApplication>

#include <iostream>

// Migrates the configuration database at the moment its input ends, so that a test can make several race.
int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TSettings settings = TSistema::GetInstance().LoadSettings();
    std::cout << "ready" << std::endl;
    std::cin.get();
    const TFrmDM dm(settings, [](const QString& message) { std::cerr << message.toStdString() << std::endl; });
    return dm.VersaoSistema.AtualizarBancoDados() ? EXIT_SUCCESS : EXIT_FAILURE;
}
