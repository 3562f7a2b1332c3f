#pragma once

void BenchmarkDataSets();
void BenchmarkJSON();
