// What a user does with a catalog of a million records, through the application classes. Each step starts from a
// catalog that has just been opened, and ends when the thumbnails of the first screen have been decoded. It must take
// less than a second, cataloging at most twice as long as in an empty catalog, and "peak_MB" stay under 600.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <fstream>

#include "bench/large_catalog.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "operations/query/quick_search.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

using namespace large_catalog;
using namespace record_field_uid;
using namespace records_testing;

namespace {

constexpr int32_t kRecordsOnAScreen = 40;

void startModel() {
  startTestRuntime();
  // Started by the first benchmark that runs and kept for the later ones.
  static const StartedModel model;
}

/// Reports the most memory that the process has held while this object lived.
class PeakMemory {
 public:
  explicit PeakMemory(benchmark::State& state) : state_(state) {
    // Gives freed heap memory back to the system, so that leftovers of an earlier benchmark count
    // less.
    malloc_trim(0);
    // Writing 5 resets the kernel's peak value for this process. The stream is a temporary, so the
    // text is written out by the end of the statement.
    std::ofstream("/proc/self/clear_refs") << "5";
  }
  ~PeakMemory() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
      // The line gives the peak in kB: "VmHWM:  614400 kB" becomes 614400 / 1024 = 600. stod skips
      // the leading blanks and stops at the unit.
      if (line.starts_with("VmHWM:")) state_.counters["peak_MB"] = std::stod(line.substr(6)) / 1024;
    }
  }

 private:
  benchmark::State& state_;
};

/// A collection as a window holds it: all records, in the order of their names.
struct Window {
  // Returns only when the first screen is there, so timing this constructor times the whole
  // opening.
  explicit Window(const std::string& path, bool create = false) : catalog(path, create) {
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
            collection->addCatalogCollection(catalog.collection, &catalogID));
    sort(kRecordName);
    showFirstScreen();
  }
  // The collection is closed before the catalog that it was built on is released.
  ~Window() {
    collection->close();
    catalog.collection->reset();
  }

  int32_t count() const {
    int32_t found = 0;
    require(collection->countRecords(&found));
    return found;
  }

  void showFirstScreen() const {
    // A result shorter than a screen is read to its end, and an empty one reads nothing.
    for (int32_t index = 0; index < std::min(count(), kRecordsOnAScreen); ++index) {
      CInterfacePtr<IAssetTag> record;
      CInterfacePtr<IPixmap> thumbnail;
      int32_t owner = 0;
      require(
          SUCCEEDED(collection->peekIAssetTagSuperCollection()->getIndAssetTag(index, nullptr, record.out(), &owner)) &&
          SUCCEEDED(record.as<IAssetInformation>()->getPixmap(kThumbnail, thumbnail.out())));
    }
  }

  void sort(const GUID& field) const { require(collection->setSorting(field)); }

  void search(const char* words) const {
    CXString query;
    // The words are first turned into a query for this collection; kReplace then makes the matches
    // the new content instead of combining them with the old.
    require(quConvertQuickSearch(words, collection->peekPictaraSession(), collection->peekIAssetTagSuperCollection(),
                                 &query) &&
            collection->find(query, static_cast<uint32_t>(tQueryCombine::kReplace), nullptr));
  }

  void click(const char* category) const {
    int32_t id = 0;
    require(SUCCEEDED(catalog.collection->peekICategories()->findCategoryByName(category, &id)));
    click(id);
  }

  void click(int32_t id) const {
    CMultiCatalogCollection::CategoriesByCatalog chosen;
    chosen[catalogID] = {id};
    // Records are assigned to the innermost folders and subjects, so a click on "Archive" or
    // "Subjects" depends on including the descendants.
    const int32_t flags = IDBCategories3::kWithDescendants;
    require(collection->findMatchingRecords(chosen, static_cast<uint32_t>(tQueryCombine::kReplace), &flags, nullptr));
  }

  OpenCatalog catalog;
  CRefPtr<CMultiCatalogCollection> collection;
  int32_t catalogID = 0;
};

void opening(benchmark::State& state) {
  startModel();
  // Fetched before the loop and before the peak is reset, so that making the catalog, if it is
  // missing, counts in neither.
  const std::string& file = path();
  const PeakMemory peak(state);
  for (auto _ : state) {
    // An optional, so that the window can be closed while the clock stands still; only its
    // construction is timed.
    std::optional<Window> window(file);
    state.PauseTiming();
    state.counters["found"] = window->count();
    window.reset();
    state.ResumeTiming();
  }
}

using Step = std::function<void(const Window&)>;

// Each iteration opens a new window and runs the optional preparation untimed, then times the step
// together with the first screen. Counting and closing are untimed again.
void measure(benchmark::State& state, const Step& step, const Step& before = {}) {
  startModel();
  const std::string& file = path();
  const PeakMemory peak(state);
  for (auto _ : state) {
    state.PauseTiming();
    std::optional<Window> window(file);
    if (before) before(*window);
    state.ResumeTiming();
    step(*window);
    window->showFirstScreen();
    state.PauseTiming();
    state.counters["found"] = window->count();
    window.reset();
    state.ResumeTiming();
  }
}

// bind keeps the pointer and not the text, so the words must outlive the step; the constants and
// literals passed here do.
Step searchFor(const char* words) { return std::bind(&Window::search, std::placeholders::_1, words); }
Step sortBy(const GUID& field) { return std::bind(&Window::sort, std::placeholders::_1, field); }

void quickSearch(benchmark::State& state, const char* words) { measure(state, searchFor(words)); }
void category(benchmark::State& state, const char* name) {
  measure(state, [name](const Window& window) { window.click(name); });
}
void sortAll(benchmark::State& state, GUID field) {
  // A new window is already sorted by name. To measure that order, the records are first sorted by
  // size, so that there is something to change.
  measure(state, sortBy(field), field == kRecordName ? sortBy(kDataSize) : Step());
}
// The untimed search leaves the records with the common word, about 500'000, and only these are
// sorted.
void sortHalf(benchmark::State& state, GUID field) { measure(state, sortBy(field), searchFor(kCommonWord)); }
void showAll(benchmark::State& state) {
  // Starts from the 100 records with the rare word, so the step goes from a tiny result back to
  // the full million.
  measure(
      state, [](const Window& window) { require(window.collection->findAll()); }, searchFor(kRareWord));
}

// ---- Cataloging

constexpr int64_t kFilesInAFolder = 25;
// 400x300 enlarged to 1000% makes 4000x3000, which is 12 million pixels.
constexpr char kCameraJpeg[] = "-seed 1 -size 400x300 plasma: -resize 1000% -quality 90";
/// So small that nearly all the time is the catalog's.
constexpr char kTinyJpeg[] = "-seed 1 -size 32x32 plasma:";

/// Takes the folder's records and categories out of the large catalog again.
void removeFolder(const std::string& file, const std::string& folder) {
  // The large catalog is kept for other benchmarks and later runs, so the added records must go.
  // Opens a window of its own, because the one that cataloged is closed by now.
  const Window window(file);
  ICategories* categories = window.catalog.collection->peekICategories();
  int32_t category = 0;
  require(SUCCEEDED(categories->findWindowsDirectoryCategory(folder, &category)));
  window.click(category);
  std::vector<tRecordRec> found;
  // The list is taken while the records are still in the collection; the loop below deletes by it.
  require(window.collection->getFoundRecords(&found) && window.collection->removeAllRecords());
  for (const tRecordRec& added : found) {
    CInterfacePtr<IAssetTag> record;
    require(window.catalog.collection->getAssetTagByID(added.recordID, record.out()) &&
            SUCCEEDED(record->deleteRecord()));
  }
  require(SUCCEEDED(categories->deleteCategory(category)));
}

enum class Into { kEmpty, kMillion };

/// Until the catalog is closed, so that everything has been written.
void cataloging(benchmark::State& state, Into target, const char* picture) {
  startModel();
  const TempFolder files;
  const auto bytes = makePicture(picture, "jpg");
  for (int64_t index = 0; index < state.range(); ++index) {
    // 25 files share a folder: 200 files make "Shoot 0" to "Shoot 7", with the names IMG_1000 to
    // IMG_1199.
    files.write("Shoot " + std::to_string(index / kFilesInAFolder) + "/IMG_" + std::to_string(1000 + index) + ".jpg",
                std::string(bytes.begin(), bytes.end()));
  }
  const TempFolder elsewhere;
  const std::string file = target == Into::kMillion ? path() : elsewhere / "Empty.kcf";
  {
    // The block ends the window and the peak measurement before removeFolder opens the same file
    // again.
    const PeakMemory peak(state);
    std::optional<Window> window(std::in_place, file, target == Into::kEmpty);
    const int32_t before = window->count();
    // Works for a single iteration only, since the window is gone after the first; the
    // registrations below use once for this reason.
    for (auto _ : state) {
      catalogFolder(window->catalog.collection, files.path());
      state.counters["added"] = window->count() - before;
      // Closing belongs to the measured time here, unlike in measure.
      window.reset();
    }
  }
  if (target == Into::kMillion) removeFolder(file, files.path());
}

void timed(benchmark::internal::Benchmark* run) {
  // Wall-clock time decides, as a user would feel it, while the CPU time shown covers all threads
  // of the process and not just this one.
  run->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
}
// A fixed number, because each iteration also opens and closes a window untimed; left to itself,
// the library would repeat that until enough measured time had added up.
void thrice(benchmark::internal::Benchmark* run) { run->Iterations(3)->Apply(timed); }
void once(benchmark::internal::Benchmark* run) { run->Iterations(1)->Apply(timed); }

BENCHMARK(opening)->Apply(thrice);
BENCHMARK_CAPTURE(quickSearch, rareWord, kRareWord)->Apply(thrice);
BENCHMARK_CAPTURE(quickSearch, commonWord, kCommonWord)->Apply(thrice);
BENCHMARK_CAPTURE(quickSearch, oneLetter, "a")->Apply(thrice);
BENCHMARK_CAPTURE(quickSearch, twoLetters, "im")->Apply(thrice);
BENCHMARK_CAPTURE(quickSearch, fileName, "IMG_4711.jpg")->Apply(thrice);
BENCHMARK_CAPTURE(quickSearch, extension, ".jpg")->Apply(thrice);
BENCHMARK_CAPTURE(category, oneFolder, kOneFolder)->Apply(thrice);
BENCHMARK_CAPTURE(category, allSubjects, kAllSubjects)->Apply(thrice);
BENCHMARK_CAPTURE(category, allFolders, kAllFolders)->Apply(thrice);
BENCHMARK(showAll)->Apply(thrice);
BENCHMARK_CAPTURE(sortAll, name, kRecordName)->Apply(thrice);
BENCHMARK_CAPTURE(sortAll, date, kAssetModified)->Apply(thrice);
BENCHMARK_CAPTURE(sortAll, size, kDataSize)->Apply(thrice);
BENCHMARK_CAPTURE(sortAll, rating, kRating)->Apply(thrice);
BENCHMARK_CAPTURE(sortHalf, date, kAssetModified)->Apply(thrice);
BENCHMARK_CAPTURE(sortHalf, size, kDataSize)->Apply(thrice);
BENCHMARK_CAPTURE(cataloging, photosIntoEmpty, Into::kEmpty, kCameraJpeg)->Arg(200)->Apply(once);
BENCHMARK_CAPTURE(cataloging, photosIntoMillion, Into::kMillion, kCameraJpeg)->Arg(200)->Apply(once);
// Each Arg is a run of its own, with new files and a new empty catalog.
BENCHMARK_CAPTURE(cataloging, iconsIntoEmpty, Into::kEmpty, kTinyJpeg)->Arg(5'000)->Arg(50'000)->Apply(once);
BENCHMARK_CAPTURE(cataloging, iconsIntoMillion, Into::kMillion, kTinyJpeg)->Arg(5'000)->Arg(50'000)->Apply(once);

}  // namespace
