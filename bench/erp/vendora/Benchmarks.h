#pragma once

void CompareImport();
void CompareBundle();
