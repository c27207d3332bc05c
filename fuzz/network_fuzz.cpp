// Feeds the server's end of a connection: a stranger's when the first byte is even, else that of a user who is logged
// on.
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "components/network/channel.h"
#include "components/network/handshake.h"
#include "tests/support/loopback.h"
#include "tests/support/test_runtime.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kSocketBuffer = 64 << 10;
  int ends[2];
  if (size == 0 || size > kSocketBuffer || ::socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return 0;
  startTestRuntime();
  const ErrorKeeper keepErrors;  // As on a reader thread; showing them would take most of the time.

  const network::Socket peer(ends[1]);
  ::send(peer.get(), data + 1, size - 1, 0);
  ::shutdown(peer.get(), SHUT_WR);
  const auto channel = makeObject<CChannel>();
  channel->attach(ends[0]);

  const auto hub = std::make_shared<network::Hub>(kCurrentProtocolVersion, [] { return nullptr; });
  const auto echo = makeObject<FunctionSink>([](int32_t code, IPack* request, IPack** reply) {
    return code == kSinkClosed ? kSinkClosed : packs::clone(request).handOut(reply);
  });
  if (data[0] % 2 == 0) {
    hub->setServerObject(GUID_NULL, echo);
    network::serveClient(hub, channel);
  } else {
    const auto connection =
        std::make_shared<network::Connection>(hub, channel, network::Side::kServer, newUser("", ""));
    connection->exportObject(echo);
    connection->read();
  }
  hub->stop(network::Clock::now());
  uerResetError_func();
  return 0;
}
