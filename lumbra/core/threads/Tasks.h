#pragma once

// Work on other threads that reports nothing back by itself. A failure ends only that piece of work and
// goes to the program's exception handler. Any thread may start some.

#include <functional>

/// Runs each function on a new thread of its own.
class TZentSimpleTask {
public:
    TZentSimpleTask() = delete;

    static void Run(std::function<void()> function);
};

/// Hands functions to a fixed set of threads in rotation; each thread runs its share in order.
/// The threads start with the first function.
class TZentTaskPool {
public:
    TZentTaskPool() = delete;

    static void Run(std::function<void()> function);
    /// Twice the number of processors, and at least eight.
    static int GetThreadCount();
};

/// Waits for all running functions; those that still wait in the pool are dropped. The main thread's
/// queue is served meanwhile, because a function may be waiting for it. Main thread only.
void StopBackgroundTasks();
