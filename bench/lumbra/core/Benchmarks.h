#pragma once

void BenchmarkJSON();
