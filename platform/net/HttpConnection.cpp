#include "platform/net/HttpConnection.h"

#include <array>
#include <cstring>
#include <poll.h>
#include <sys/socket.h>

namespace {

/// Of a request's head, and of a line between the pieces of its body.
constexpr size_t LargestText = 64 * 1024;

bool IsReady(int socket, short event, time_t seconds)
{
    pollfd watched{socket, event, 0};
    int ready = 0;
    do
        ready = poll(&watched, 1, static_cast<int>(seconds * 1000));
    while (ready < 0 && errno == EINTR);
    return ready > 0;
}

/// The bytes of one request and of its reply.
class TExchange final : public httplib::Stream {
public:
    TExchange(int socket, time_t readSeconds, time_t writeSeconds)
        : FSocket(socket), FReadSeconds(readSeconds), FWriteSeconds(writeSeconds)
    {}

    void EndHead() { FInHead = false; }
    bool IsInHead() const { return FInHead; }

    bool is_readable() const override { return FNext < FEnd || IsReady(FSocket, POLLIN, FReadSeconds); }
    bool is_writable() const override { return IsReady(FSocket, POLLOUT, FWriteSeconds); }

    ssize_t read(char* target, size_t size) override
    {
        if (FNext == FEnd) {
            const ssize_t received = is_readable() ? recv(FSocket, FBuffer.data(), FBuffer.size(), 0) : -1;
            if (received <= 0)
                return received;
            FNext = 0;
            FEnd = static_cast<size_t>(received);
        }
        const size_t count = std::min(size, FEnd - FNext);
        // The library reads lines byte by byte.
        FTextSize = FInHead || size == 1 ? FTextSize + count : 0;
        if (FTextSize > LargestText)
            return -1;
        std::memcpy(target, FBuffer.data() + FNext, count);
        FNext += count;
        if (!FInHead && target[count - 1] == '\n')
            FTextSize = 0;
        return static_cast<ssize_t>(count);
    }

    ssize_t write(const char* data, size_t size) override
    {
        return is_writable() ? send(FSocket, data, size, MSG_NOSIGNAL) : -1;
    }

    // Nobody asks for the addresses.
    void get_remote_ip_and_port(std::string& /*ip*/, int& /*port*/) const override {}
    void get_local_ip_and_port(std::string& /*ip*/, int& /*port*/) const override {}
    socket_t socket() const override { return FSocket; }

private:
    const int FSocket;
    const time_t FReadSeconds;
    const time_t FWriteSeconds;
    std::array<char, 4096> FBuffer;
    size_t FNext = 0;
    size_t FEnd = 0;
    bool FInHead = true;
    size_t FTextSize = 0;
};

} // namespace

bool TBoundedHttpServer::process_and_close_socket(socket_t socket)
{
    // Newer releases of the library want the addresses of both ends, too.
    const auto process = [](auto* server, httplib::Stream& exchange, auto&&... rest) {
        if constexpr (requires { server->process_request(exchange, rest...); })
            return server->process_request(exchange, rest...);
        else
            return server->process_request(exchange, "", 0, "", 0, rest...);
    };
    bool served = true;
    bool closed = false;
    for (size_t left = keep_alive_max_count_; left > 0 && served && !closed; --left) {
        if (svr_sock_ == INVALID_SOCKET || !IsReady(socket, POLLIN, keep_alive_timeout_sec_))
            break;
        TExchange exchange(socket, read_timeout_sec_, write_timeout_sec_);
        served = process(this, exchange, left == 1, closed, [&](const httplib::Request&) { exchange.EndHead(); });
        // What follows a head that could not be read is not the next request.
        served = served && !exchange.IsInHead();
    }
    shutdown(socket, SHUT_RDWR);
    close(socket);
    return served;
}
