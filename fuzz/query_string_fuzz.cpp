// Parses any text as a query, and as a permission filter, for a real catalog.
#include "base/error/error.h"
#include "fuzz/fuzz_target.h"
#include "operations/query/query_strings.h"
#include "tests/support/catalog_object.h"
#include "tests/support/test_runtime.h"

// Gives queries in both notations, the one with operators and quotes and the one with tabs and a
// condition on each line.
Inputs makeSeeds() {
  constexpr std::string_view kQueries[] = {
      R"("Record Name" ? sunset && (Rating >= 3 || Categories == Places:Europe))",
      R"("Record Name" begins with "a\"b" or ID is not 7 and Notes has no value)",
      R"("Asset Modification Date" < "2026-12-24 18:00:00" || "Record Creation Date" > $today-7 && "Record Creation Date" <= $now-1h30m)",
      R"(Categories == :12abr:Places::Old || Categories == ("Category Name" ^ P) || Thumbnail ~ a.jpg)",
      R"("Don't Delete Record" == true && Label != 1 && "Horizontal Resolution" > 1.5 && "File Data Size" < 9000000000)",
      "{af4b2e00-5f6a-11d2-8f20-0000c0e166dc} !? text",
      "Record Name\tcontains\tsunset\nand\tRating\tis at least\t3\nor\tCategories\tis\tPlaces:Europe",
      "Thumbnail\tis similar to\ta.jpg\nor\tLabel\tis\tRed\nand\tRecord Creation Date\tis before\t2026-12-24"};
  Inputs seeds;
  for (const std::string_view query : kQueries) seeds.push_back(inputOf(query));
  // The last two, which have one condition on each line, are added again with carriage returns as
  // line ends. The braces make copies before the loop starts, so appending to seeds doesn't
  // disturb them.
  for (Input seed : {seeds.end()[-1], seeds.end()[-2]}) {
    std::ranges::replace(seed, '\n', '\r');
    seeds.push_back(seed);
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  // Made in the first run and kept, as a catalog for each input would be slow. It must come after
  // the runtime has started.
  static const TestCatalogObject catalog;
  const CXString text(std::string_view(reinterpret_cast<const char*>(data), size));
  const ErrorKeeper keepErrors;
  CInterfacePtr<IQuery> query;
  quFromString(text, 1, catalog.file.get(), false, 0, query.out());
  // Parses the same text a second time in the other way, whatever came of the first.
  duCreateIQueryFromRecordQueryString(nullptr, catalog.catalog, catalog.categories, text, query.out());
  // Most inputs are no valid query. The error that they leave is cleared, so that the next run
  // starts without it.
  uerResetError_func();
  return 0;
}
