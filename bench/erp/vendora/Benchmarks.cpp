#include "bench/erp/vendora/Benchmarks.h"

#include <QCoreApplication>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    CompareImport();
    CompareTrayImport();
    CompareBundle();
    ComparePush();
}
