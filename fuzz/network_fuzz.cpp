// Feeds the server's end of a connection, first a stranger's and then that of a user who is logged on. An input that is
// a list pack is sent as a frame for each item, and any other as it is.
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

Input framesOf(ByteSpan input) {
  if (!PackView(input).isList()) return inputOf(input);
  ByteWriter frames(ByteOrder::kBig);
  for (const PackItem& item : PackView(input)) frames.u32(item.value.bytes().size()).bytes(item.value.bytes());
  return frames.take();
}

void serve(ByteSpan bytes, bool loggedOn) {
  constexpr size_t kSocketBuffer = 64 << 10;
  int ends[2];
  if (bytes.size() > kSocketBuffer || ::socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return;
  const Socket peer(ends[1]);
  ::send(peer.get(), bytes.data(), bytes.size(), 0);
  ::shutdown(peer.get(), SHUT_WR);
  const auto channel = makeObject<CChannel>();
  channel->attach(ends[0]);

  const auto hub = std::make_shared<Hub>(kCurrentProtocolVersion, [] { return nullptr; });
  const auto echo = makeObject<FunctionSink>([](int32_t code, IPack* request, IPack** reply) {
    return code == kSinkClosed ? kSinkClosed : packs::clone(request).handOut(reply);
  });
  if (loggedOn) {
    const auto connection = std::make_shared<Connection>(hub, channel, Side::kServer, newUser("", ""));
    connection->exportObject(echo);
    connection->read();
  } else {
    hub->setServerObject(GUID_NULL, echo);
    serveClient(hub, channel);
  }
  hub->stop(Clock::now());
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
  return {conversation({Kind::kOpen, Kind::kLogOn}), session, framesOf(session), compressed.take()};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorKeeper keepErrors;  // As on a reader thread; showing them would take most of the time.
  const Input frames = framesOf({data, size});
  serve(frames, false);
  serve(frames, true);
  return 0;
}
