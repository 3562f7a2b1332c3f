#include "tests/support/Testing.h"

#include <QApplication>

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    return RunTests(argc, argv, [&] { return std::make_unique<QApplication>(argc, argv); });
}
