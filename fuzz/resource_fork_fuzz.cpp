// The reader of Macintosh resource forks.
#include "base/bytes/byte_writer.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  ByteWriter fork(ByteOrder::kBig);
  fork.u32(16).u32(32).u32(16).u32(67);                    // where the data and the map are, and their sizes
  fork.u32(4).text("some").u32(4).text("more");            // the data
  fork.zeros(24).u16(28).u16(62);                          // where the map has its types and its names
  fork.u16(0).text("TEXT").u16(1).u16(10);                 // one type, with two resources
  fork.i16(128).i16(0).u32(0).u32(0);                      // ID, name, data
  fork.i16(129).i16(-1).u32(8).u32(0).u8(4).text("name");  // the same without a name, and the names
  return {fork.take()};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const auto stream = newMemoryStream({data, size});
  CMacResFile fork;
  FourCC type = 0;
  if (!fork.OpenStream(stream) || !fork.GetIndType(0, &type)) return 0;
  fork.ForEachResource([&](const ResourceInfo& resource) {
    OwnedHandle bytes;
    return fork.ReadResourceData(resource, bytes.out());
  });
  CMacResFile::ReplaceFirst(stream, type, {data, size});
  return 0;
}
