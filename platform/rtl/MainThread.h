#pragma once

// The queue through which other threads hand results to the main thread. The main thread's event loop
// empties it; so does ProcessPending. A call may carry a tag, usually its owner's address, by which it
// can be served or withdrawn apart from the others.

#include <functional>

namespace MainThread {

bool IsCurrent();

/// Queues the call, on the main thread too. Its failure goes to the program's exception handler.
void Post(std::function<void()> call, const void* tag = nullptr);

/// Runs the call on the main thread and waits for it; its failure is raised here.
/// False when the call was withdrawn before it ran.
bool Synchronize(std::function<void()> call, const void* tag = nullptr);

/// Runs the calls that are waiting now, with a tag only those that carry it. No user input is handled.
/// True when there were any. Main thread only.
bool ProcessPending(const void* tag = nullptr);

/// Drops the waiting calls with that tag and releases the threads that wait for them.
void Withdraw(const void* tag);

} // namespace MainThread
