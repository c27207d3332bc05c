// A small request and its reply on loopback, beside a bare TCP ping-pong; and data that do not shrink, over loopback,
// where nothing is compressed, and over a network address of this machine.
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/tcp.h>

#include <algorithm>
#include <random>

#include "base/values/pack_access.h"
#include "tests/support/bare_client.h"
#include "tests/support/test_runtime.h"

namespace {

// The server registers its object under this id and the clients log on to it, so both must use the
// same one.
constexpr CLSID kEchoClass = "7E570000-0000-0000-0000-000000000002"_guid;

void BareTcpPingPong(benchmark::State& state) {
  const auto listener = network::Socket::open(SOCK_STREAM);
  sockaddr_in address{};
  socklen_t size = sizeof address;
  ::listen(listener.get(), 1);
  ::getsockname(listener.get(), reinterpret_cast<sockaddr*>(&address), &size);
  // Serves one client until recv returns 0. The client socket is declared later and so destroyed
  // first; its closing ends this loop, without which the join of the thread would wait forever.
  const std::jthread server([&] {
    const network::Socket peer(::accept(listener.get(), nullptr, nullptr));
    // Without this, TCP may hold back small packets to join them, and the delay would hide the
    // real round trip.
    peer.enable(IPPROTO_TCP, TCP_NODELAY);
    // Both sides must use the same size, because MSG_WAITALL waits until a whole message has
    // arrived.
    char message[64];
    while (::recv(peer.get(), message, sizeof message, MSG_WAITALL) > 0) ::send(peer.get(), message, sizeof message, 0);
  });

  const auto client = network::Socket::open(SOCK_STREAM);
  ::connect(client.get(), reinterpret_cast<sockaddr*>(&address), size);
  client.enable(IPPROTO_TCP, TCP_NODELAY);
  char message[64] = "";
  for (auto _ : state) {
    ::send(client.get(), message, sizeof message, 0);
    ::recv(client.get(), message, sizeof message, MSG_WAITALL);
  }
}
BENCHMARK(BareTcpPingPong)->UseRealTime()->Setup([](const benchmark::State&) { startTestRuntime(); });

CInterfacePtr<IConnectionManager> echoServer;

// Runs once before the threads of a run start. The port must be configured before the connection
// manager starts.
void startEchoServer(const benchmark::State&) {
  startTestRuntime();
  configureFreePort();
  echoServer = startConnectionManager(true);
  // Hands the request itself back as the reply, so the data cross the connection once in each
  // direction.
  echoServer->registerServerObject(kEchoClass, makeObject<FunctionSink>([](int32_t, IPack* request, IPack** reply) {
                                     return CInterfacePtr(request).handOut(reply);
                                   }));
}

/// Every thread is a client with a connection of its own.
void RequestAndReply(benchmark::State& state) {
  BareClient client;
  const auto target = client.logOn(kEchoClass, newUser("ann", ""));
  // Built once and sent again each time, so the time contains no packing of the value into a
  // record.
  const auto request = packs::record("Valu"_fcc, 1);
  for (auto _ : state) {
    CInterfacePtr<IPack> reply;
    if (!target || FAILED(target->sendAndWait(1, request, nullptr, reply.out(), nullptr, 60'000))) {
      state.SkipWithError("no reply");
    }
  }
}
BENCHMARK(RequestAndReply)
    ->UseRealTime()
    ->Threads(1)
    ->Threads(200)
    ->Setup(startEchoServer)
    ->Teardown([](const benchmark::State&) { echoServer = nullptr; });

void Pictures(benchmark::State& state) {
  const auto manager = startConnectionManager(false);
  CXString address = "127.0.0.1";
  // Argument 0 keeps the loopback address, and 1 asks for the network address of this machine.
  if (state.range(0)) manager.as<IConnectionMgrServices2>()->resolveAddress("127.0.0.1", &address);
  // The rest of the endpoint, such as its port, stays as BareClient knows it; only the address is
  // replaced.
  network::Endpoint server = BareClient::server();
  ::inet_pton(AF_INET, address.toUtf8().c_str(), &server.address);
  CInterfacePtr<IChannel> channel;
  makeObject<CNetworkProtoTCP>()->connect(server, BareClient::patience(), channel.out());
  BareClient client;
  const auto target = client.logOn(kEchoClass, newUser("ann", ""), channel);

  std::vector<uint8_t> picture(1 << 20);
  std::minstd_rand random;
  // Random bytes hardly compress. The generator has its default seed, so each run sends the same
  // 1'048'576 bytes.
  std::ranges::generate(picture, random);
  const auto request = packs::record("Valu"_fcc, picture);
  for (auto _ : state) {
    CInterfacePtr<IPack> reply;
    if (!target || FAILED(target->sendAndWait(1, request, nullptr, reply.out(), nullptr, 60'000))) {
      state.SkipWithError("no reply");
    }
  }
  // Twice the size, for the way there and back: 2'097'152 bytes in each iteration.
  state.SetBytesProcessed(state.iterations() * 2 * picture.size());
  state.SetLabel(address.toUtf8());
}
BENCHMARK(Pictures)
    ->UseRealTime()
    ->ArgName("network")
    ->Arg(0)
    ->Arg(1)
    ->Setup(startEchoServer)
    ->Teardown([](const benchmark::State&) { echoServer = nullptr; });

}  // namespace
