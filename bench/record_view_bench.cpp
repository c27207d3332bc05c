// A record view must open, scroll and select about as fast on a million records as on a thousand. Each step includes
// its painting, and "read" is the number of records that it has had to decode.
#include <benchmark/benchmark.h>

#include <map>

#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/commands.h"
#include "base/values/value_objects.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/root_view.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

using namespace records_testing;

namespace {

// Measures three steps of a record view over generated catalogs of 1,000 and of 1,000,000 records.
// catalogOf makes each catalog file once in a process and hands out its path; Window opens such a
// file, puts a view on it and paints the list. firstThumbnails times the making of a Window, while
// scrollPage and selectAll make theirs before the clock runs and repeat their step on it.
constexpr ZT_Size kWindowSize(1200, 800);
/// The records that come into sight have thumbnails; the others would only make the file large.
constexpr int64_t kRecordsWithThumbnails = 1'000;

// One picture, made before the loop, serves records 0 to 999; for the rest the callback returns
// before it sets anything.
void fill(const std::string& path, int64_t records) {
  CInterfacePtr<IPixmap> picture;
  componentsFactory()->newPixmap(picture.out());
  picture.as<IPixmapOperations>()->setFormat(24, 256, 192);
  OpenCatalog catalog(path);
  for (int64_t index = 0; index < records; ++index) {
    catalog.add(CXString::fromNumber(index), [&](IAssetTag* tag) {
      if (index >= kRecordsWithThumbnails) return;
      queryInterface<IAssetInformation>(tag)->setPixmap(record_field_uid::kThumbnail, picture);
    });
  }
}

const std::string& catalogOf(int64_t records) {
  // The final 0 keeps a platform that the environment already names, so a run on a real display
  // stays possible.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  static const StartedModel model;
  static const TempFolder folder;
  static std::map<int64_t, std::string> paths;
  // try_emplace reports a new entry only at the first request for this count, so later benchmarks
  // reuse the file. A map does not move its entries, so the returned reference stays valid when
  // another size is added.
  const auto [entry, isNew] = paths.try_emplace(records, folder / (std::to_string(records) + ".kcf"));
  if (isNew) fill(entry->second, records);
  return entry->second;
}

/// From the closed file to the first thumbnails.
struct Window {
  explicit Window(const std::string& path) : catalog(path, false) {
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    require(collection->addCatalogCollection(catalog.collection));
    view = new CRecordView(&root, nullptr, collection, nullptr);
    view->SetSize(kWindowSize);
    require(view->initialize());
    list = view->GetRecordList();
    gui::processEvents(false);
    list->DoPortUpdate();
  }

  // The view is finalized while its collection is still open. The members follow in reverse order:
  // the root, the collection, and the catalog last.
  ~Window() {
    view->finalize();
    collection->close();
  }

  OpenCatalog catalog;
  CRefPtr<CMultiCatalogCollection> collection;
  RootView root{kWindowSize};
  CRecordView* view = nullptr;
  CRecordListView* list = nullptr;
};

void firstThumbnails(benchmark::State& state) {
  const std::string& path = catalogOf(state.range());
  for (auto _ : state) {
    // An optional, so that reset can close the window while the clock is paused; the counter must
    // be read before that.
    std::optional<Window> window(path);
    state.PauseTiming();
    state.counters["read"] = static_cast<double>(window->list->CountCachedRecords());
    window.reset();
    state.ResumeTiming();
  }
}

void scrollPage(benchmark::State& state) {
  const Window window(catalogOf(state.range()));
  for (auto _ : state) {
    // The first item out of sight becomes the first in sight: with 40 items visible from item 0,
    // the list goes to 40.
    window.list->VScrollTo(window.list->GetFirstVisItem() + window.list->GetVisItems(), true);
    window.list->DoPortUpdate();
  }
}

void selectAll(benchmark::State& state) {
  const Window window(catalogOf(state.range()));
  bool select = false;
  for (auto _ : state) {
    // Alternates, so that each round has a selection to change: 20 rounds are ten of each command.
    select = !select;
    window.view->HandleCommand(select ? kCmd_SelectAll : kCmd_DeselectAll);
    window.list->DoPortUpdate();
  }
}

void recordCounts(benchmark::internal::Benchmark* run) {
  run->Arg(1'000)->Arg(1'000'000)->Iterations(20)->Unit(benchmark::kMillisecond);
}

BENCHMARK(firstThumbnails)->Apply(recordCounts);
BENCHMARK(scrollPage)->Apply(recordCounts);
BENCHMARK(selectAll)->Apply(recordCounts);

}  // namespace
