// The search for metadata in picture files, and the reading and writing of IPTC datasets.
#include "base/values/value_objects.h"
#include "plugins/filters/iptc/iptc_datasets.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "tests/support/test_runtime.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr uint8_t kKeywords = 25;
  startTestRuntime();
  const auto stream = newMemoryStream({data, size});
  metadata::findXmpPacket(stream);
  metadata::findXmpExtension(stream);
  IptcDatasets(metadata::findIptcDatasets(stream)).text(kKeywords);
  IptcDatasets datasets({data, size});
  datasets.setText(kKeywords, datasets.text(kKeywords), true);
  datasets.toBytes();
  return 0;
}
