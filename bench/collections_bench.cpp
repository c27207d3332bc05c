// What one change costs in a sorted collection of two catalogs, with 10,000 records and with 1,000,000, and what it
// costs to find and to delete categories.
#include <benchmark/benchmark.h>

#include <map>
#include <random>

#include "access/collections/collections_test_support.h"
#include "engine/collection/collection_test_support.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/selection/selection.h"
#include "tests/support/test_runtime.h"

using namespace collections_testing;

namespace {

// The seed is fixed, but all benchmarks draw from one sequence, so the numbers that one of them
// gets depend on what ran before it.
int32_t randomRank() {
  static std::mt19937 random(1);
  return static_cast<int32_t>(random() % 100'000'000);
}

// Builds a library for each size at its first use and keeps it until the process ends, so later
// benchmarks find the changes of earlier ones. The records alternate between the two catalogs:
// 10,000 become 5,000 in each. References into a std::map stay valid when further sizes are added.
Library& libraryOf(int64_t records) {
  startTestRuntime();
  static std::map<int64_t, Library> libraries;
  const auto [entry, isNew] = libraries.try_emplace(records, 2);
  Library& library = entry->second;
  if (isNew) {
    for (int64_t i = 0; i < records; ++i) library.members[i % 2].add(kRank, randomRank());
    library.join();
    library.sort(kRankUID);
    // The first searches build the items' directory.
    for (int32_t id = 1; id <= 1000; ++id) library.collection->getAssetTagPosition(library.members[0].id, id, nullptr);
  }
  return library;
}

// Each iteration deletes the record it added, so the size stays the same however many iterations
// run. The second random rank makes the record move within the sorted collection.
void addChangeAndDelete(benchmark::State& state) {
  Member& member = libraryOf(state.range()).members[0];
  const auto table = member.table();
  for (auto _ : state) {
    const int32_t id = member.add(kRank, randomRank());
    table->updateRecord(id, record(kRank, randomRank()));
    table->deleteRecord(id);
  }
}

/// As in a window, whose selection has to follow every change.
void addChangeAndDeleteWithSelection(benchmark::State& state) {
  // The windows stay open until the process ends. Benchmarks registered after this one therefore
  // run with a window on the same library, while addChangeAndDelete comes before it and runs
  // without.
  static std::map<int64_t, CInterfacePtr<IAssetTagSuperCollection>> windows;
  auto& window = windows[state.range()];
  if (!window) {
    window = createInstance<IAssetTagSuperCollection>(CLSID_AssetTagSuperCollection);
    window->initialize(nullptr, libraryOf(state.range()).collection);
    // With everything selected, the selection has to take account of every record that comes or
    // goes.
    window.as<ISelection>()->selectAll(true);
  }
  addChangeAndDelete(state);
}

void findAll(benchmark::State& state) {
  Library& library = libraryOf(state.range());
  for (auto _ : state) library.collection->findAllRecords();
}

/// Reversing leaves the items in a new order, as a sort or a find does. The search is for a new record, as the worst.
void firstSearchInANewOrder(benchmark::State& state) {
  Library& library = libraryOf(state.range());
  for (auto _ : state) {
    // The two reversals are not timed. They end in the ascending order that the library had
    // before, so the iterations all start alike.
    state.PauseTiming();
    library.collection->setSortDirection(SortDirection::kDescending);
    library.collection->setSortDirection(SortDirection::kAscending);
    state.ResumeTiming();
    library.collection->getAssetTagPosition(library.members[0].id, INT32_MAX, nullptr);
  }
}

// Times two questions in each iteration: one for a folder that exists, and one for folder -1,
// which was never created and so has to be recognized as missing.
void findFolderCategory(benchmark::State& state) {
  startTestRuntime();
  const auto folderNumbered = [](int64_t number) {
    return CXString("/home/somebody/Pictures/Archive of the studio/Shoot " + std::to_string(number));
  };
  Member member;
  CInterfacePtr<ICategories> categories;
  member.catalog->newCategories(categories.out());
  int32_t id = 0;
  for (int64_t i = 0; i < state.range(); ++i)
    categories->createWindowsDirectoryCategory(0, folderNumbered(i), "Shoot", &id);
  // The first question reads all folders once.
  categories->findWindowsDirectoryCategory(folderNumbered(0), &id);
  for (auto _ : state) {
    if (FAILED(categories->findWindowsDirectoryCategory(folderNumbered(randomRank() % state.range()), &id))) {
      state.SkipWithError("A folder's category was not found.");
    }
    categories->findWindowsDirectoryCategory(folderNumbered(-1), &id);
  }
  categories->close();
}

// A number of categories at the top level, named "0", "1" and so on, with their IDs in the order
// of creation.
struct Categories {
  explicit Categories(int64_t count) {
    member.catalog->newCategories(tree.out());
    for (int64_t i = 0; i < count; ++i) {
      // emplace_back makes room for the new ID, and the call fills it in through the pointer. The
      // pointer is good until the vector grows again, which happens in the next round.
      tree->createCategory(kTopLevelCategory, CXString::fromNumber(i), &ids.emplace_back());
    }
  }
  // Runs before the members are destroyed, so the tree is closed while the catalog it came from
  // still exists.
  ~Categories() { tree->close(); }

  // Declared before the tree, and so destroyed after it.
  Member member;
  CInterfacePtr<ICategories> tree;
  std::vector<int32_t> ids;
};

/// As for every keyword of every file that is cataloged.
void findCategoryByName(benchmark::State& state) {
  startTestRuntime();
  const Categories categories(state.range());
  for (auto _ : state) {
    int32_t id = 0;
    // The remainder lies between 0 and the count less one, and every such number is a name, so a
    // failure is a real error.
    if (FAILED(categories.tree->findCategoryByName(CXString::fromNumber(randomRank() % state.range()), &id))) {
      state.SkipWithError("A category was not found.");
    }
  }
}

void deleteTheFirstCategoryUntilNoneIsLeft(benchmark::State& state) {
  startTestRuntime();
  const Categories categories(state.range());
  for (auto _ : state) {
    // The IDs stand in the order of creation, so the oldest remaining category goes each time. All
    // are gone after one pass, which is why the benchmark is registered with a single iteration.
    for (const int32_t id : categories.ids) categories.tree->deleteCategory(id);
  }
  state.SetItemsProcessed(state.range());
}

/// While somebody's list is open who sees only what lies below the first one.
void createCategoriesUnderARestrictedList(benchmark::State& state) {
  startTestRuntime();
  const Categories categories(1);
  // The query accepts the ID of the first category and nothing else. The new categories all become
  // its kids, so the open list has to take in every one of them.
  const auto list = collectionOf(
      categories.member, table_name::kCategories,
      with(newQuery(table_name::kCategories), kOr, pseudo_field::kRecordID, kEqual, categories.ids.front()));
  for (auto _ : state) {
    int32_t id = 0;
    for (int64_t i = 0; i < state.range(); ++i) {
      categories.tree->createCategory(categories.ids.front(), CXString::fromNumber(i), &id);
    }
  }
  // The list must hold the first category and all new ones: 4,001 after 4,000 were created. The
  // check comes after the timed loop.
  if (std::ssize(orderOf(list)) != state.range() + 1) state.SkipWithError("The list lacks categories.");
  state.SetItemsProcessed(state.range());
  list->close();
}

/// A lock that the threads shared would show as time that grows with their number.
void makePackAndRecord(benchmark::State& state) {
  // DoNotOptimize keeps the compiler from dropping objects that nobody uses.
  startTestRuntime();
  for (auto _ : state) {
    benchmark::DoNotOptimize(newRecordPack());
    benchmark::DoNotOptimize(newRecord());
  }
}

BENCHMARK(addChangeAndDelete)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(addChangeAndDeleteWithSelection)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);
// The untimed reversals do not count towards the measured time, so the number of iterations is
// fixed. Otherwise the library would add many more of them to reach its minimum time.
BENCHMARK(firstSearchInANewOrder)->Arg(10'000)->Arg(1'000'000)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(findAll)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
// A fixed number of iterations makes the library call the function once. Without it, the folders
// would be created anew for every trial of a suitable number.
BENCHMARK(findFolderCategory)->Arg(500)->Arg(50'000)->Iterations(5000)->Unit(benchmark::kMicrosecond);
BENCHMARK(findCategoryByName)->Arg(500)->Arg(50'000)->Iterations(20'000)->Unit(benchmark::kMicrosecond);
// The sizes differ by a factor of four, so a time that grows much more than fourfold shows a cost
// that is not linear.
BENCHMARK(deleteTheFirstCategoryUntilNoneIsLeft)->Arg(5'000)->Arg(20'000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(createCategoriesUnderARestrictedList)->Arg(4'000)->Arg(16'000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(makePackAndRecord)->Threads(1)->Threads(4);

}  // namespace
