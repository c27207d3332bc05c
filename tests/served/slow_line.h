// A slow line between a client and a server, which now and then stands still.
#pragma once

#include <poll.h>

#include <atomic>
#include <deque>
#include <thread>
#include <vector>

#include "components/network/socket.h"
#include "model/record/records_test_support.h"

/// Passes everything on, a while later.
class SlowLine {
 public:
  using Clock = std::chrono::steady_clock;

  // Listens on one port and relays each connection to the server's port. Listening has begun when
  // the constructor returns, so clients can connect at once. The acceptor thread then starts a
  // thread for each client and ends when accept4() fails.
  SlowLine(const std::string& port, const std::string& serverPort, Clock::duration delay)
      : serverPort_(std::stoi(serverPort)), delay_(delay), listener_(network::Socket::open(SOCK_STREAM)) {
    // Lets the port be bound again while old connections on it are still winding down.
    listener_.enable(SOL_SOCKET, SO_REUSEADDR);
    records_testing::require(listener_.bindToPort(std::stoi(port)) && ::listen(listener_.get(), 8) == 0);
    acceptor_ = std::jthread([this] {
      while (true) {
        network::Socket client(::accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC));
        if (!client) return;
        connections_.emplace_back([this, client = std::move(client)] { serve(client); });
      }
    });
  }
  // Shutting down the listener ends the acceptor. The threads are then joined as members are
  // destroyed, and a connection's thread ends when either side closes or fails.
  ~SlowLine() { listener_.shutDown(); }

  /// Until then nothing more arrives, on either side.
  void standStillFor(Clock::duration time) { standsStillUntil_ = Clock::now() + time; }

 private:
  struct Part {
    Clock::time_point due;
    const network::Socket* to;
    std::vector<uint8_t> bytes;
  };

  void serve(const network::Socket& client) const {
    const network::Socket server = network::Socket::open(SOCK_STREAM);
    const sockaddr_in address = network::toSocketAddress({htonl(INADDR_LOOPBACK), serverPort_});
    if (::connect(server.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return;
    std::deque<Part> parts;
    pollfd ends[] = {{client.get(), POLLIN, 0}, {server.get(), POLLIN, 0}};
    while (true) {
      // Sleeps until the oldest part is due, rounded up so that 0.4 ms left doesn't become a busy
      // loop of zero waits. An overdue part would give a negative time, which poll() takes as
      // waiting forever, hence the lower bound of 0.
      const auto left = parts.empty() ? std::chrono::seconds(1) : parts.front().due - Clock::now();
      ::poll(ends, 2, std::max<int>(0, std::chrono::ceil<std::chrono::milliseconds>(left).count()));
      for (const pollfd& end : ends) {
        if (!end.revents) continue;
        std::vector<uint8_t> bytes(1 << 16);
        const ssize_t count = ::recv(end.fd, bytes.data(), bytes.size(), 0);
        if (count <= 0) return;
        bytes.resize(count);
        // With a delay of 50 ms and a standstill until 200 ms, bytes read at 100 ms are due at 200
        // and bytes read at 180 ms at 230.
        parts.push_back({std::max(Clock::now() + delay_, standsStillUntil_.load()),
                         end.fd == client.get() ? &server : &client, std::move(bytes)});
      }
      for (; !parts.empty() && parts.front().due <= Clock::now(); parts.pop_front()) {
        const Part& part = parts.front();
        // send() may take only some of the bytes, so it goes on from where it stopped.
        // MSG_NOSIGNAL turns a closed connection into an error instead of a signal that would end
        // the test program.
        for (size_t sent = 0; sent < part.bytes.size();) {
          const ssize_t count =
              ::send(part.to->get(), part.bytes.data() + sent, part.bytes.size() - sent, MSG_NOSIGNAL);
          if (count <= 0) return;
          sent += count;
        }
      }
    }
  }

  const uint16_t serverPort_;
  const Clock::duration delay_;
  // Atomic, because the test sets it while connection threads read it.
  std::atomic<Clock::time_point> standsStillUntil_{};
  const network::Socket listener_;
  std::vector<std::jthread> connections_;
  // Declared last and so joined first: no connection can be added while connections_ is being
  // destroyed.
  std::jthread acceptor_;
};
