#include "components/network/server_search.h"

#include <array>

#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "components/network/network.h"
#include "components/network/wire.h"

namespace network {
namespace {

struct Datagram {
  Pack message;  ///< None unless it is a sound pack.
  Endpoint sender;
};

std::optional<Datagram> receive(const Socket& socket, int flags) {
  std::array<uint8_t, 1024> bytes;
  sockaddr_in sender{};
  socklen_t size = sizeof sender;
  const ssize_t count =
      ::recvfrom(socket.get(), bytes.data(), bytes.size(), flags, reinterpret_cast<sockaddr*>(&sender), &size);
  if (count < 0) return std::nullopt;
  const ErrorSilencer quiet;
  return Datagram{Pack::fromBytes(std::span(bytes).first(count)), toEndpoint(sender)};
}

void send(const Socket& socket, const Pack& message, const Endpoint& receiver) {
  const sockaddr_in address = toSocketAddress(receiver);
  ::sendto(socket.get(), message.bytes().data(), message.bytes().size(), MSG_DONTWAIT,
           reinterpret_cast<const sockaddr*>(&address), sizeof address);
}

}  // namespace

ServerSearch::ServerSearch(const CLSID& serverClass, uint16_t port)
    : serverClass_(serverClass), socket_(Socket::open(SOCK_DGRAM)) {
  socket_.enable(SOL_SOCKET, SO_BROADCAST);
  Pack question = newMessage(Kind::kSearch);
  question.putGUID(key::kServerClass, serverClass);
  for (const in_addr_t address : {INADDR_LOOPBACK, INADDR_BROADCAST}) send(socket_, question, {htonl(address), port});
}

std::optional<FoundServer> ServerSearch::next() {
  while (const auto datagram = receive(socket_, MSG_DONTWAIT)) {
    const PackView answer = datagram->message;
    const auto name = answer.getString(key::kHostName);
    const auto port = static_cast<uint16_t>(answer.getLong(key::kPort).value_or(0));
    if (kindOf(answer) != Kind::kFound || !name || !port || !seen_.emplace(*name, port).second) continue;
    return FoundServer{*name, {datagram->sender.address, port}, answer.getBool(key::kOffered).value_or(false)};
  }
  return std::nullopt;
}

SearchResponder::SearchResponder(uint16_t port, std::function<bool(const CLSID&)> offersClass)
    : port_(port), offersClass_(std::move(offersClass)), socket_(Socket::open(SOCK_DGRAM)) {
  if (socket_.bindToPort(port)) thread_ = std::jthread([this](const std::stop_token& stop) { answerSearches(stop); });
}

SearchResponder::~SearchResponder() {
  thread_.request_stop();
  socket_.shutDown();
}

void SearchResponder::answerSearches(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    const auto question = receive(socket_, 0);
    if (!question || kindOf(question->message) != Kind::kSearch || !config::kEnableBroadcast.integer()) continue;
    Pack answer = newMessage(Kind::kFound);
    answer.putString(key::kHostName, ownHostName().view());
    answer.putLong(key::kPort, port_);
    answer.putBool(key::kOffered,
                   offersClass_(question->message.view().getGUID(key::kServerClass).value_or(GUID_NULL)));
    send(socket_, answer, question->sender);
  }
}

}  // namespace network
