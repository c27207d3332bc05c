// Any bytes after a collection file's magic text: everything that a load reads, short of opening the catalogs.
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "fuzz/fuzz_target.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_keys.h"
#include "model/files/collection_spec.h"
#include "model/files/layout_conversion.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  using namespace collection_file;
  using Numbers = std::vector<int32_t>;
  const CatalogIDList catalogs{1, 2};
  Pack list = Pack::list();
  list.append(pack_type::kByte, packs::bytes(packs::record("Name"_fcc, CXString(u"Photos"))));
  const auto file = packs::record(kCatalogs, newPack(list.bytes()).get(), "POSX"_fcc, 10, "WIDT"_fcc, 800, "CTWD"_fcc,
                                  200, "RCWD"_fcc, 500, "VSCM"_fcc, 1, "PRCW"_fcc, -1, "DTCL"_fcc, Numbers{80, 90},
                                  "VWST"_fcc, CXString(u"Standard"), "SFLD"_fcc, GUID_NULL, "SDIR"_fcc, 1);
  const CCollectionSpec spec{.expandedCategories = {{1, 5}, {2, 6}},
                             .categoryCollection = {{5, 7}, {6}},
                             .normalLayout = convertVersion6Layout(file, WindowMode::kNormal)};
  // Saving adds the spec's categories and layout to the same pack, which is then swapped to the
  // foreign byte order. A failure aborts, since fuzzing would otherwise start from a useless seed.
  if (!spec.SaveToPack(file, &catalogs, true) || FAILED(file->swapByteOrder(/*toForeign=*/true))) std::abort();
  return {packs::bytes(file)};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace collection_file;
  startTestRuntime();
  const ErrorSilencer silence;
  // The magic text is put in front here and is not part of the seeds, so the fuzzer spends no
  // effort on guessing it.
  std::vector<uint8_t> file(kMagic6.begin(), kMagic6.end());
  file.insert(file.end(), data, data + size);
  if (const auto contents = parse(file)) {
    // The skipped catalog in the middle makes the load pass over one position and still match the
    // catalog after it.
    const CatalogIDList catalogs{1, kSkippedCatalog, 2};
    CCollectionSpec().LoadFromPack(contents->pack, &catalogs, true);
    // The same pack is converted for both window modes, whether or not the load above succeeded.
    convertVersion6Layout(contents->pack, WindowMode::kNormal);
    convertVersion6Layout(contents->pack, WindowMode::kPalette);
  }
  return 0;
}
