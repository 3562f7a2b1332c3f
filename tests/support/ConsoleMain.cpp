#include "tests/support/Testing.h"

#include <QCoreApplication>

int main(int argc, char** argv)
{
    return RunTests(argc, argv, [&] { return std::make_unique<QCoreApplication>(argc, argv); });
}
