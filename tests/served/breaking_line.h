// A line between a client and a server. It breaks for good once so many bytes have gone either way, or a connection
// over it stands still once the server has sent so many on that, or ends a moment later without what else it sends.
#pragma once

#include <poll.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <vector>

#include "components/network/socket.h"

class BreakingLine {
 public:
  enum class End { kBreaks, kStandsStill, kLosesAnswers };

  BreakingLine(const std::string& port, const std::string& serverPort, int64_t bytes, End end = End::kBreaks)
      : serverPort_(std::stoi(serverPort)), bytes_(bytes), end_(end), listener_(network::Socket::open(SOCK_STREAM)) {
    listener_.enable(SOL_SOCKET, SO_REUSEADDR);
    if (!listener_.bindToPort(std::stoi(port)) || ::listen(listener_.get(), 8) != 0) std::abort();
    acceptor_ = std::jthread([this] {
      while (true) {
        network::Socket client(::accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC));
        if (!client) return;
        connections_.emplace_back([this, client = std::move(client)] { serve(client); });
      }
    });
  }
  /// Clients that are still there lose their connections.
  ~BreakingLine() {
    isOver_ = true;
    listener_.shutDown();
  }

  int64_t bytes() const { return sent_; }
  /// By the client, over the connection with the most.
  int64_t received() const { return received_; }
  bool standsStill() const { return standsStill_; }

 private:
  static constexpr int kPeriod = 20;

  void serve(const network::Socket& client) {
    const network::Socket server = network::Socket::open(SOCK_STREAM);
    const sockaddr_in address = network::toSocketAddress({htonl(INADDR_LOOPBACK), serverPort_});
    if (::connect(server.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return;
    pollfd ends[] = {{client.get(), POLLIN, 0}, {server.get(), POLLIN, 0}};
    int64_t received = 0;
    while (!isOver_) {
      if (end_ == End::kBreaks && sent_ > bytes_) return;
      if (end_ == End::kStandsStill && received > bytes_) {
        standsStill_ = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(kPeriod));
        continue;
      }
      if (::poll(ends, 2, kPeriod) <= 0) continue;
      for (const pollfd& end : ends) {
        if (!end.revents) continue;
        const bool isFromClient = &end == ends;
        uint8_t bytes[4096];
        const ssize_t count = ::recv(end.fd, bytes, sizeof bytes, 0);
        if (count <= 0) return;
        sent_ += count;
        if (!isFromClient) received += count;
        received_ = std::max<int64_t>(received_, received);
        if (end_ == End::kBreaks && sent_ > bytes_) return;
        if (end_ == End::kLosesAnswers && received > bytes_) {
          std::this_thread::sleep_for(std::chrono::milliseconds(10 * kPeriod));  // The server does what it was asked.
          return;
        }
        if (::send(isFromClient ? server.get() : client.get(), bytes, count, MSG_NOSIGNAL) != count) return;
      }
    }
  }

  const uint16_t serverPort_;
  const int64_t bytes_;
  const End end_;
  const network::Socket listener_;
  std::atomic<int64_t> sent_ = 0;
  std::atomic<int64_t> received_ = 0;
  std::atomic<bool> standsStill_ = false;
  std::atomic<bool> isOver_ = false;
  std::vector<std::jthread> connections_;
  std::jthread acceptor_;
};
