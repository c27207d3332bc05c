// Operations on a whole selection, export and import: the rate should stay the same, however many records there are.
#include <benchmark/benchmark.h>

#include "interfaces/selection/selection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "operations/selection/selection_helper.h"
#include "tests/support/test_runtime.h"

using namespace records_testing;

namespace {

/// A catalog with all its records selected.
struct Library {
  /// With `linked`, each record refers to the one before.
  explicit Library(int64_t size, bool linked = false) {
    // The id of the last record is carried into the next round. With three linked records, the
    // second refers to the first and the third to the second; the first refers to none.
    for (int32_t made = 0, id = 0; made < size; ++made) {
      const std::string name = "picture " + std::to_string(made);
      id = linked && made > 0 ? source.add(name, linksTo({id})) : source.add(name);
    }
    require(CPictara::peekLocalPictaraSession()->getDefaultAppEnvByICatalog(source.catalog, &env));
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(view.out()));
    require(view->addCatalogCollection(source.collection));
    IAssetTagSuperCollection* const records = view->peekIAssetTagSuperCollection();
    // The view needs its records before they can be selected, so the search comes first.
    require(SUCCEEDED(records->findAllRecords()) && SUCCEEDED(queryInterface<ISelection>(records)->selectAll(true)));
  }

  CSelectionHelper helper() { return {view, nullptr, false, nullptr}; }
  // The file goes into the library's own folder, where importRecords looks for it.
  bool exportAll() { return helper().ExportSelectedAssetTags(env, folder / "all.kre", false, false, true); }

  // The order of the members matters: the catalog's path needs the folder, and destruction runs
  // backwards, so the view and the catalog are gone before the model and the folder.
  TempFolder folder;
  StartedModel model;
  OpenCatalog source{folder / "source.kcf"};
  CRefPtr<CMultiCatalogCollection> view;
  CAppEnv* env = nullptr;
};

void onSelection(benchmark::State& state, bool (*operation)(Library&), bool linked = false) {
  startTestRuntime();
  Library library(state.range(), linked);
  for (auto _ : state) require(operation(library));
  // This is the total only because sizes allows a single iteration; with more, it would have to be
  // multiplied by their number.
  state.SetItemsProcessed(state.range());
}

void importRecords(benchmark::State& state) {
  startTestRuntime();
  Library library(state.range());
  OpenCatalog target(library.folder / "target.kcf");
  // Exporting is preparation here and stays outside the timed loop.
  require(library.exportAll());
  for (auto _ : state) require(target.collection->importRecords({}, {}, library.folder / "all.kre"));
  state.SetItemsProcessed(state.range());
}

void sizes(benchmark::internal::Benchmark* run) {
  // Gives 10,000, 100,000 and 1,000,000 records. One iteration is needed because removing or
  // deleting uses up the selection, and a second pass would find nothing to do.
  run->RangeMultiplier(10)->Range(10'000, 1'000'000)->Iterations(1)->Unit(benchmark::kMillisecond);
}

bool walk(Library& library) { return library.helper().ShowInfoForSelectedAssets(); }
bool rate(Library& library) {
  return library.helper().LabelOrRateSelectedRecords(record_field_uid::kRating, false, [](int32_t) { return 2; });
}
bool removeAll(Library& library) { return library.helper().RemoveSelectedAssetTags(); }
bool deleteAll(Library& library) { return library.helper().DeleteSelectedAssetTags(false); }
bool exportAll(Library& library) { return library.exportAll(); }

/// Every second record of a window whose order is its own, like that of a saved collection.
template <bool (*take)(Library&)>
bool halfInFreeOrder(Library& library) {
  IAssetTagSuperCollection* const records = library.view->peekIAssetTagSuperCollection();
  const auto selection = queryInterface<ISelection>(records);
  int32_t count = 0;
  require(SUCCEEDED(records->setFreesorted()) && SUCCEEDED(records->getCount(&count)));
  // Takes the even rows out of the full selection. Of five rows, 0, 2 and 4 are cleared, and 1 and
  // 3 remain. This runs inside the timed loop, and the reported rate still counts all records, not
  // just the remaining half.
  for (int32_t row = 0; row < count; row += 2) selection->setSelection(false, row, 1);
  return take(library);
}

BENCHMARK_CAPTURE(onSelection, walk, walk)->Apply(sizes);
BENCHMARK_CAPTURE(onSelection, rate, rate)->Apply(sizes);
BENCHMARK_CAPTURE(onSelection, remove, removeAll)->Apply(sizes);
BENCHMARK_CAPTURE(onSelection, delete, deleteAll)->Apply(sizes);
BENCHMARK_CAPTURE(onSelection, removeHalfInFreeOrder, halfInFreeOrder<removeAll>)->Apply(sizes);
BENCHMARK_CAPTURE(onSelection, deleteHalfInFreeOrder, halfInFreeOrder<deleteAll>)->Apply(sizes);
// Here each record but the first refers to another that is deleted with it, so the difference from
// the plain deletion is the cost of the links.
BENCHMARK_CAPTURE(onSelection, deleteLinked, deleteAll, true)->Apply(sizes);
BENCHMARK_CAPTURE(onSelection, export, exportAll)->Apply(sizes);
BENCHMARK(importRecords)->Apply(sizes);

}  // namespace
