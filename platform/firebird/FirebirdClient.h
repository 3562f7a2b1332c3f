#pragma once

#include <QtGlobal>

#include <functional>

/// The client library's life in a program that handles SIGTERM itself. `main` owns one, from after it has set its
/// handler until all connections are closed; Firebird cannot be used afterwards.
class TFirebirdClient {
public:
    /// Soon after `isEnding` turns true, calls that still wait for a server fail. It is called on other threads.
    explicit TFirebirdClient(std::function<bool()> isEnding);
    /// Ends the library's threads, which would otherwise run on while `exit` destroys what they use.
    ~TFirebirdClient();
    Q_DISABLE_COPY_MOVE(TFirebirdClient)
};
