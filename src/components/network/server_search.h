// Finding servers on the local network: a datagram asks, and every server on that port answers.
#pragma once

#include <functional>
#include <set>
#include <thread>

#include "components/network/socket.h"

namespace network {

struct FoundServer {
  CXString hostName;
  Endpoint endpoint;
  bool offersClass = false;
};

/// For one thread at a time.
class ServerSearch {
 public:
  ServerSearch(const CLSID& serverClass, uint16_t port);

  const CLSID& serverClass() const { return serverClass_; }

  /// The next server that has answered, each once. Does not wait.
  std::optional<FoundServer> next();

 private:
  CLSID serverClass_;
  Socket socket_;
  std::set<std::pair<std::u16string, uint16_t>> seen_;
};

/// Answers searches for as long as it lives, unless `EnableBroadcast` is off. Where the port is taken, the server
/// simply is not found.
class SearchResponder {
 public:
  SearchResponder(uint16_t port, std::function<bool(const CLSID&)> offersClass);
  ~SearchResponder();

 private:
  void answerSearches(const std::stop_token& stop);

  uint16_t port_;
  std::function<bool(const CLSID&)> offersClass_;
  Socket socket_;
  std::jthread thread_;
};

}  // namespace network
