#pragma once

#include <functional>

class TDataSet;

/// Runs work that only reads the dataset's rows. If it lasts, the windows paint meanwhile and Esc interrupts the
/// statement that is running. Never for writes, whose interruption would end the user's transaction.
void RunStoppable(TDataSet* dataSet, const std::function<void()>& work);
