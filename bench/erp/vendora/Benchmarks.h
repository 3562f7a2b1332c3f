#pragma once

void CompareImport();
void CompareBundle();
void ComparePush();
