// The reader of Macintosh resource forks.
#include "base/values/value_objects.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "tests/support/test_runtime.h"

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
