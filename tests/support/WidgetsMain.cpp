#include "tests/support/Testing.h"

#include <QApplication>

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("FONTCONFIG_FILE", TEST_FONTS_FILE);
    return RunTests(argc, argv, [&] { return std::make_unique<QApplication>(argc, argv); });
}
