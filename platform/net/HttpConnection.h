#pragma once

#include <httplib.h>

/// The library's server, but that a request's head has a limit: the library reads one of any length into memory before
/// anybody can ask who sends it. A longer one is refused, and the connection closed.
class TBoundedHttpServer final : public httplib::Server {
private:
    bool process_and_close_socket(socket_t socket) override;
};
