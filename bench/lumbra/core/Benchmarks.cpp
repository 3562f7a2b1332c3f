#include "bench/lumbra/core/Benchmarks.h"

#include <QCoreApplication>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    BenchmarkDataSets();
    BenchmarkJSON();
}
