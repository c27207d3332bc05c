// The files in which other systems keep Macintosh ones: MacBinary, AppleDouble and AppleSingle.
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/mac/apple_double.h"
#include "plugins/stores/mac_binary/mac_binary_asset.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  // The 4 is the length of the `fork` bytes appended next. The Finder info follows them, and this
  // order has to match the header's offsets.
  Input side = apple_double::headerFor(4, true);
  side.insert(side.end(), {'f', 'o', 'r', 'k'});
  const auto info = FinderInfo{u"JPEG", u"ogle", 0x2000}.toBytes();
  side.insert(side.end(), info.begin(), info.end());
  return {side, inputOf(readTestFile(MAC_BINARY_FIXTURES "/hafen.bin"))};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const auto side = newMemoryStream({data, size});
  for (const auto part : {apple_double::EntryID::kDataFork, apple_double::EntryID::kResourceFork}) {
    // An entry that is not there gives null. One that is gets read to its end, since opening it
    // alone would not touch all of the range that the header claims.
    if (const auto fork = apple_double::openEntry(side, part)) streams::readAll(fork);
  }
  apple_double::readFinderInfo(side);
  apple_double::readComment(side);

  // The same bytes are now tried as MacBinary, whatever came of them above.
  const auto member = CreateMacBinaryAsset(memoryAsset(u"a.bin", {data, size}));
  if (!member) return 0;
  CInterfacePtr<IDataStream> fork;
  if (SUCCEEDED(member->OpenDataStream(StreamMode::kRead, fork.out()))) streams::readAll(fork);
  // Runs even if the data fork failed to open, so that each fork is tested by itself.
  if (SUCCEEDED(member->OpenForkStream(StreamMode::kRead, fork.out()))) streams::readAll(fork);
  return 0;
}
