#pragma once

void CompareImport();
void CompareTrayImport();
void CompareBundle();
void ComparePush();
