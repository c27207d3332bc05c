// Reading a large file that does not compress from an asset server on loopback.
#include <benchmark/benchmark.h>

#include <random>

#include "base/pack/pack.h"
#include "interfaces/assets/remote_module.h"
#include "tests/support/asset_managers.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

// Measures how fast a client reads a 64 MiB file from a server in the same process. The file, the
// server, the client and the access to the remote file are all made before the clock runs; each
// round then opens a new stream and reads everything in one call.
void ReadRemoteFile(benchmark::State& state) {
  startTestRuntime();
  const TempFolder folder;
  std::string content(64 << 20, '\0');
  // A default seed gives the same bytes in each run.
  std::ranges::generate(content, [random = std::mt19937()]() mutable { return static_cast<char>(random()); });
  const CXString address = configureFreePort();
  const AssetServer server;
  const AssetManagers client(server.network, newUser("ann", ""));
  client.stores.as<IAssetStoreMgr4>()->AddRemoteServer(address, address);
  const auto reference = newPack(Pack::fromBytes(client.referenceTo(folder.write("served", content))).bytes());
  CInterfacePtr<IAssetAccess> remote;
  client.stores.as<IRemoteModule5>()->GetRemoteAssetAccess(reference, remote.out());

  for (auto _ : state) {
    CInterfacePtr<IDataStream> stream;
    // A missing access shows only here, and ends the run with an error.
    if (!remote || FAILED(remote->OpenDataStream(StreamMode::kRead, stream.out())) ||
        FAILED(stream->read(content.data(), content.size()))) {
      return state.SkipWithError("the file could not be read");
    }
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(content));
}
BENCHMARK(ReadRemoteFile)->UseRealTime()->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
