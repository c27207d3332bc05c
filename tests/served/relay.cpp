#include "tests/served/relay.h"

#include <poll.h>

#include "base/bytes/byte_writer.h"
#include "components/network/wire.h"

using namespace network;

namespace {

/// The opening, the answer to it, the log-on and its answer.
constexpr int kReadableFrames = 4;

bool receive(const Socket& socket, uint8_t* bytes, size_t count) {
  return ::recv(socket.get(), bytes, count, MSG_WAITALL) == static_cast<ssize_t>(count);
}

bool send(const Socket& socket, ByteSpan bytes) {
  while (!bytes.empty()) {
    const ssize_t sent = ::send(socket.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent <= 0) return false;
    bytes = bytes.subspan(sent);
  }
  return true;
}

}  // namespace

Relay::Relay(const std::string& port, const std::string& serverPort)
    : serverPort_(std::stoi(serverPort)), listener_(Socket::open(SOCK_STREAM)) {
  listener_.enable(SOL_SOCKET, SO_REUSEADDR);
  if (!listener_.bindToPort(std::stoi(port)) || ::listen(listener_.get(), 8) != 0) std::abort();
  acceptor_ = std::jthread([this] {
    while (true) {
      Socket client(::accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC));
      if (!client) return;
      connections_.emplace_back([this, client = std::move(client)] { serve(client); });
    }
  });
}

Relay::~Relay() { listener_.shutDown(); }

void Relay::use(Hand hand) {
  const std::scoped_lock guard(lock_);
  hand_ = std::move(hand);
}

std::string Relay::takeKinds() {
  const std::scoped_lock guard(lock_);
  return std::exchange(kinds_, {});
}

void Relay::serve(const Socket& client) {
  const Socket server = Socket::open(SOCK_STREAM);
  const sockaddr_in address = toSocketAddress({htonl(INADDR_LOOPBACK), serverPort_});
  if (::connect(server.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return;
  pollfd ends[] = {{client.get(), POLLIN, 0}, {server.get(), POLLIN, 0}};
  for (int frames = 0; ::poll(ends, 2, -1) > 0; ++frames) {
    const bool fromClient = ends[0].revents != 0;
    if (!passOn(fromClient ? client : server, fromClient ? server : client, frames < kReadableFrames)) return;
  }
}

bool Relay::passOn(const Socket& from, const Socket& to, bool isReadable) {
  uint8_t header[4];
  if (!receive(from, header, sizeof header)) return false;
  const uint32_t size = (header[0] & 0x7Fu) << 24 | header[1] << 16 | header[2] << 8 | header[3];
  std::vector<uint8_t> frame(size);
  if (!receive(from, frame.data(), size)) return false;
  if (!isReadable || !change(&frame)) return send(to, header) && send(to, frame);
  ByteWriter changed(ByteOrder::kBig);
  changed.u32(frame.size()).bytes(frame);
  return send(to, changed.view());
}

bool Relay::change(std::vector<uint8_t>* frame) {
  const std::scoped_lock guard(lock_);
  Pack message = Pack::fromBytes(*frame);
  if (!message) return false;
  const auto kind = static_cast<FourCC>(kindOf(message));
  for (int shift = 24; shift >= 0; shift -= 8) kinds_ += static_cast<char>(kind >> shift);
  kinds_ += ' ';
  if (!hand_) return false;
  hand_(message);
  frame->assign(message.bytes().begin(), message.bytes().end());
  return true;
}
