// Any bytes after a collection file's magic text: everything that a load reads, short of opening the catalogs.
#include "base/error/error.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_keys.h"
#include "model/files/collection_spec.h"
#include "model/files/layout_conversion.h"
#include "tests/support/test_runtime.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace collection_file;
  startTestRuntime();
  const ErrorSilencer silence;
  std::vector<uint8_t> file(kMagic6.begin(), kMagic6.end());
  file.insert(file.end(), data, data + size);
  if (const auto contents = parse(file)) {
    const CatalogIDList catalogs{1, kSkippedCatalog, 2};
    CCollectionSpec().LoadFromPack(contents->pack, &catalogs, true);
    convertVersion6Layout(contents->pack, WindowMode::kNormal);
    convertVersion6Layout(contents->pack, WindowMode::kPalette);
  }
  return 0;
}
