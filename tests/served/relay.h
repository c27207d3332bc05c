// Somebody between a client and a server. He passes their frames on, and may change those of the log-on.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "base/pack/pack.h"
#include "components/network/socket.h"

class Relay {
 public:
  /// Gets each message that is not encrypted, and may change it.
  using Hand = std::function<void(Pack& message)>;

  /// Listens on the first port.
  Relay(const std::string& port, const std::string& serverPort);
  /// The clients have ended by then.
  ~Relay();

  void use(Hand hand);
  /// The kinds of the messages that have come by since the last call, as "soRQ soAK ".
  std::string takeKinds();

 private:
  void serve(const network::Socket& client);
  /// False at the end of the connection.
  bool passOn(const network::Socket& from, const network::Socket& to, bool isReadable);
  bool change(std::vector<uint8_t>* frame);

  const uint16_t serverPort_;
  const network::Socket listener_;
  std::mutex lock_;
  Hand hand_;
  std::string kinds_;
  std::vector<std::jthread> connections_;
  std::jthread acceptor_;
};
