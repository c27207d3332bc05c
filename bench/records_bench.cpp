// What the wrappers of records cost: each figure should stay the same for one item, however many there are.
#include <benchmark/benchmark.h>

#include "model/collection/multi_catalog_collection.h"
#include "model/collection/record_filter_state.h"
#include "model/record/record_list.h"
#include "model/record/records_test_support.h"
#include "tests/support/test_runtime.h"

using namespace records_testing;

namespace {

// Measures fetching a record, changing one beside many wrappers of another, filling and emptying a
// record list, and following a chain of links. The benchmarks that need a catalog each make a
// Library of their own before the timed loop, after starting the runtime. Its members depend on
// their order: the catalog is a file in the folder, so the folder is made first and goes last.
struct Library {
  TempFolder folder;
  StartedModel model;
  OpenCatalog catalog{folder / "a.kcf"};
};

void fetchRecord(benchmark::State& state) {
  startTestRuntime();
  Library library;
  const int32_t id = library.catalog.add("a");
  for (auto _ : state) benchmark::DoNotOptimize(nameOf(library.catalog.record(id)));
}
BENCHMARK(fetchRecord);

void changeAmongWrappersOfOtherRecords(benchmark::State& state) {
  startTestRuntime();
  Library library;
  const auto changed = library.catalog.record(library.catalog.add("a"));
  const auto name = fieldOf(changed, record_field_uid::kRecordName);
  const int32_t otherID = library.catalog.add("b");
  std::vector<CRefPtr<CRecord>> others;
  // The vector keeps all these wrappers of "b" alive while "a" is changed.
  for (int64_t made = 0; made < state.range(); ++made) others.push_back(library.catalog.record(otherID));
  int32_t round = 0;
  // The number grows each round, so setValue never gets the value that is already there.
  for (auto _ : state) require(name->setValue(CXString(++round)) && changed->save());
}
BENCHMARK(changeAmongWrappersOfOtherRecords)->Arg(1)->Arg(100'000)->Iterations(1000);

void fillAndEmptyRecordList(benchmark::State& state) {
  for (auto _ : state) {
    CRecordList list;
    for (int32_t id = 0; id < state.range(); ++id) list.addRecord(1, id);
    for (int32_t id = 0; id < state.range(); ++id) list.removeRecord(1, id);
    benchmark::DoNotOptimize(list.countRecords(1));
  }
  // One item is an addition together with its removal.
  state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(fillAndEmptyRecordList)->Arg(10'000)->Arg(1'000'000);

void walkChainOfRelatedRecords(benchmark::State& state) {
  startTestRuntime();
  Library library;
  tRecordRec head{0, library.catalog.add("link")};
  for (int64_t made = 0; made < state.range(); ++made) {
    // Each new record links to the one before, and head ends on the newest. With a range of 3
    // there are four records and three links to follow.
    head.recordID = library.catalog.add("link", linksTo({head.recordID}));
  }
  CRefPtr<CMultiCatalogCollection> collection;
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
  // Fills in the catalog ID of head, which was 0 until now; the filter needs the complete pair.
  require(collection->addCatalogCollection(library.catalog.collection, &head.catalogID));
  const RecordFilterRules rules{kContainmentRelation, false, RecordFilterRules::Levels::kAllLevels};
  int32_t found = 0;
  for (auto _ : state) {
    // Emptied first, because the filter puts its results into this same collection.
    require(collection->removeAllRecords() &&
            CRecordFilterState(collection, rules, nullptr).run(collection, {&head, 1}));
  }
  require(collection->countRecords(&found) && found == state.range());
  state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(walkChainOfRelatedRecords)->Arg(10'000)->Arg(1'000'000)->Iterations(1);

}  // namespace
