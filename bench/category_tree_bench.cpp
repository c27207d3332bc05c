// Expanding, scrolling and selecting in a category tree must take the same time for 100,000 categories as for 1,000.
// Each step includes the drawing that follows it.
#include <benchmark/benchmark.h>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/shell/commands.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

using namespace info_testing;

namespace {

constexpr int32_t kKidsPerGroup = 49;

// Every fiftieth category, beginning with index 0, is a group at the top level, and the 49 after
// it become its kids. A count of 1,000 gives 20 groups. Since index 0 is a group, `group` holds a
// real ID before the first kid needs it.
void fill(const std::string& path, int64_t count) {
  records_testing::OpenCatalog catalog(path);
  CInterfacePtr<ICategories> tree;
  require(SUCCEEDED(catalog.catalog.as<IEnterpriseCatalog>()->getCategories(tree.out())));
  for (int32_t index = 0, group = 0, id = 0; index < count; ++index) {
    const bool isGroup = index % (kKidsPerGroup + 1) == 0;
    require(SUCCEEDED(tree->createCategory(isGroup ? kTopLevelCategory : group, CXString::fromNumber(index), &id)));
    if (isGroup) group = id;
  }
  // Closed before pressInTurn opens the same file in its desk.
  catalog.collection->close();
}

/// With everything expanded, and the first group in the middle selected, the two keys are pressed in turn.
void pressInTurn(benchmark::State& state, const char* first, const char* second) {
  // The final 0 keeps a platform that the caller has set. Qt reads the variable when its
  // application is created, so it has to be set before that.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  const records_testing::StartedModel model;
  const TempFolder folder;
  fill(folder / "Large.kcf", state.range());
  InfoDesk desk({folder / "Large.kcf"});
  CTreeView& tree = *desk.window->GetCategoryView()->GetCurrentTree();
  tree.HandleCommand(kCmd_ExpandAllCategories);
  const auto middle = tree.GetOutline().GetRowInfo(tree.GetOutline().CountRows() / 2).value();
  // The middle row may be a kid, and then its parent is taken, so that a group is selected in
  // either case.
  const int32_t group = middle.isExpandable() ? middle.key.categoryID : middle.parentID;
  tree.SelectEntries(std::array{CategoryKey{group, middle.key.catalogID}});
  settleEvents();

  const auto stateOfTree = [&] {
    // The keys change either the number of rows or the selection, so the pair shows the effect of
    // all of them.
    return std::pair(tree.GetOutline().CountRows(), tree.GetOutline().selection().keys());
  };
  bool odd = false;
  for (auto _ : state) {
    const auto before = stateOfTree();
    // `odd` becomes true on the first pass, so `first` comes first and the keys alternate: 200
    // iterations press each 100 times.
    pressKey((odd = !odd) ? first : second);
    settleEvents();
    // A key without effect would be measured as a very quick step, so it stops the benchmark
    // instead.
    require(stateOfTree() != before);
  }
}

// Both sizes get the same fixed number of presses, so their times can be compared directly.
void sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(1'000)->Arg(100'000)->Iterations(200)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(pressInTurn, expand, "Left", "Right")->Apply(sizes);
BENCHMARK_CAPTURE(pressInTurn, scroll, "End", "Home")->Apply(sizes);
BENCHMARK_CAPTURE(pressInTurn, select, "Down", "Up")->Apply(sizes);

}  // namespace
