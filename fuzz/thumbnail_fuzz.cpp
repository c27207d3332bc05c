// A stored thumbnail, as a server or a damaged catalog may deliver it.
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/pixels/thumbnail.h"
#include "fuzz/fuzz_target.h"
#include "tests/support/test_pictures.h"

// Makes three seeds for each of the five depths: the pack that uthCompressThumbnail writes, then
// the same pack holding uncompressed rows, then a PNG. The fuzz target decompresses such a pack
// and rotates it only if that worked.
Inputs makeSeeds() {
  using namespace thumbnail;
  constexpr int32_t kSide = 16;
  Inputs seeds;
  for (const int32_t depth : {1, 2, 4, 8, 24}) {
    const OwnedPixelMap map = makePixelMap(kSide, kSide, depth, {1, 2, 3, 4, 5, 6, 7, 8, 9});
    Pack pack;
    if (!uthCompressThumbnail(map, false, *pack.out())) std::abort();
    seeds.push_back(inputOf(pack.bytes()));
    // The forms that are only read.
    const std::pair<Compression, Input> others[] = {{kUncompressed, packedBytes(map)},
                                                    {kPng, makePicture(quadrantArguments(kSide, kSide), "png24")}};
    for (const auto& [compression, pixels] : others) {
      // These two fields change together, because the compression tells how the data must be read.
      pack.putLong(kCompression, compression);
      pack.putBytes(kData, pixels);
      seeds.push_back(inputOf(pack.bytes()));
    }
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  // The input belongs to the fuzzer and must not be changed, so the pack gets its own copy.
  const OwnedHandle pack = OwnedHandle::copyOf({data, size});
  OwnedPixelMap map;
  if (uthDecompressThumbnail(pack, 16, 16, map)) uthRotateThumbnail(pack, 1);
  return 0;
}
