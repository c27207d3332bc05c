// Feeds the server's ends of up to four connections, first as strangers and then as users who are logged on. An input
// that is a list pack is sent as a frame for each item, dealt out to the connections, and any other as it is over one.
#include <zlib.h>

#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "components/network/channel.h"
#include "components/network/handshake.h"
#include "components/network/wire.h"
#include "fuzz/fuzz_target.h"
#include "tests/support/loopback.h"
#include "tests/support/test_runtime.h"

using namespace network;

namespace {

Inputs framesOf(ByteSpan input) {
  constexpr size_t kClients = 4;
  if (!PackView(input).isList()) return {inputOf(input)};
  std::vector<ByteWriter> frames(kClients, ByteWriter(ByteOrder::kBig));
  size_t next = 0;
  for (const PackItem& item : PackView(input)) {
    // A message's size decides whose it is, so that mutants move messages between the clients.
    next = (next + item.value.bytes().size() / sizeof(FourCC)) % kClients;
    frames[next].u32(item.value.bytes().size()).bytes(item.value.bytes());
  }
  Inputs clients;
  for (ByteWriter& client : frames) clients.push_back(client.take());
  return clients;
}

/// The server's end of a connection whose client sends `bytes` and no more.
CInterfacePtr<IChannel> newChannel(ByteSpan bytes, Socket* peer) {
  constexpr size_t kSocketBuffer = 64 << 10;
  int ends[2];
  if (bytes.size() > kSocketBuffer || ::socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return nullptr;
  *peer = Socket(ends[1]);
  ::send(peer->get(), bytes.data(), bytes.size(), 0);
  ::shutdown(peer->get(), SHUT_WR);
  const auto channel = makeObject<CChannel>();
  channel->attach(ends[0]);
  return channel;
}

/// Clients that are logged on talk to the server at the same time, and can name each other's objects.
void serve(const Inputs& clients, bool loggedOn) {
  const auto hub = std::make_shared<Hub>(kCurrentProtocolVersion, [] { return nullptr; });
  const auto echo = makeObject<FunctionSink>([](int32_t code, IPack* request, IPack** reply) {
    return code == kSinkClosed ? kSinkClosed : packs::clone(request).handOut(reply);
  });
  hub->setServerObject(GUID_NULL, echo);

  std::vector<Socket> peers(clients.size());
  for (size_t i = 0; i < clients.size(); ++i) {
    const auto channel = newChannel(clients[i], &peers[i]);
    if (!channel) continue;
    if (loggedOn) {
      const auto connection = std::make_shared<Connection>(hub, channel, Side::kServer, newUser("", ""));
      connection->exportObject(echo);
      hub->startReading(channel, [connection] { return connection->read(); });
    } else {
      serveClient(hub, channel);
    }
  }
  hub->stop(Clock::now() + std::chrono::seconds(1));
  uerResetError_func();
}

}  // namespace

Inputs makeSeeds() {
  constexpr uint32_t kCompressed = 1u << 31;
  const auto conversation = [](std::initializer_list<Kind> kinds) {
    Pack list = Pack::list();
    for (const Kind kind : kinds) {
      Pack message = newMessage(kind);
      for (const FourCC key : {key::kTarget, key::kSequence, key::kCode, key::kCaller}) message.putLong(key, 1);
      message.putLong(key::kVersion, kCurrentProtocolVersion);
      message.putGUID(key::kServerClass, GUID_NULL);
      if (kind == Kind::kLogOn) message.putBytes(key::kSealed, Input(64));
      if (kind == Kind::kRequest) putBody(message, packs::record(key::kCode, 7));
      list.appendPack(message);
    }
    return inputOf(list.bytes());
  };
  const Input session = conversation({Kind::kRequest, Kind::kPost, Kind::kReply, Kind::kRelease, Kind::kQuit});

  const ByteSpan request = (*PackView(session).begin()).value.bytes();
  uLongf size = compressBound(request.size());
  Input packed(size);
  compress(packed.data(), &size, request.data(), request.size());
  ByteWriter compressed(ByteOrder::kBig);
  compressed.u32(kCompressed | size).bytes({packed.data(), size});
  return {conversation({Kind::kOpen, Kind::kLogOn}), session, framesOf(session)[0], compressed.take()};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorKeeper keepErrors;  // As on a reader thread; showing them would take most of the time.
  const Inputs clients = framesOf({data, size});
  serve(clients, false);
  serve(clients, true);
  return 0;
}
