// Loading a catalog's category tree, which must take time linear in the number of categories.
#include <benchmark/benchmark.h>

#include "interfaces/database/db_categories.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_runtime.h"

namespace {

constexpr int32_t kKidsPerCategory = 10;

// Grows one shared catalog until it holds at least `categories` and never shrinks it. ids[n] is
// the ID of category n, with the top level at 0, and the parent of category n is ids[n / 10]: 1 to
// 9 lie at the top, 25 lies under 2. The parent's number is smaller than n, so it exists already.
TestCatalog& catalogWith(int32_t categories) {
  startTestRuntime();
  static TestCatalog catalog;
  static std::vector<int32_t> ids{kTopLevelCategory};
  while (std::ssize(ids) <= categories) {
    ids.push_back(
        catalog.addCategory(CXString::formatted(u"category %d", ids.size()), ids[ids.size() / kKidsPerCategory]));
  }
  return catalog;
}

void loadTree(benchmark::State& state) {
  TestCatalog& catalog = catalogWith(static_cast<int32_t>(state.range(0)));
  const bool fromTable = state.range(1) != 0;
  // Both variants start from a catalog just opened, not from one that was just filled.
  catalog.reopen();
  for (auto _ : state) {
    if (fromTable) {
      catalog.as<IDBCategoriesPrivate>()->rebuildCategoryCache();
    } else {
      catalog.reopen();
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

}  // namespace

// In ascending size, since the catalog only grows.
BENCHMARK(loadTree)
    ->ArgNames({"categories", "fromTable"})
    ->Args({10'000, 0})
    ->Args({10'000, 1})
    ->Args({100'000, 0})
    ->Args({100'000, 1})
    ->Args({400'000, 0})
    ->Args({400'000, 1})
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);
