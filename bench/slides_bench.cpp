// Presentations of photographs: built, cataloged with their slides, and beside that, drawn by other programs.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <map>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

constexpr int64_t kUsual = 30;
constexpr int64_t kCataloged = 50;

/// Made by the program itself.
struct Deck {
  explicit Deck(int64_t photos) {
    startTestRuntime();
    std::filesystem::create_directory(folder / "photos");
    for (int64_t i = 0; i < photos; ++i) {
      runTool({"convert", "-size", "1800x1200", "plasma:fractal", "-quality", "90",
               folder / ("photos/" + std::to_string(i) + ".jpg")});
    }
    runTool({CATALOG_DRIVER, "add", folder / "photos.kcf", folder / "photos"});
    build();
  }

  void build() const {
    std::filesystem::remove_all(folder / "deck");
    std::filesystem::create_directory(folder / "deck");
    runTool({CATALOG_DRIVER, "deck", folder / "photos.kcf", folder / "deck", "FileName=photos ScaleD"});
  }

  const TempFolder folder;
  const std::string file = folder / "deck/photos.ppt";
};

const Deck& deck(int64_t photos) {
  static std::map<int64_t, Deck> made;
  return made.try_emplace(photos, photos).first->second;
}

/// A slide takes the same time in a deck of any length.
void buildDeck(benchmark::State& state) {
  const Deck& made = deck(state.range(0));
  for (auto _ : state) made.build();
  state.SetItemsProcessed(state.range(0));
}
BENCHMARK(buildDeck)->Arg(kUsual)->Arg(3 * kUsual)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

/// At most one and a half times what the other programs take for pictures of the same slides.
void catalogDeck(benchmark::State& state) {
  const Deck& made = deck(kCataloged);
  for (auto _ : state) {
    std::filesystem::remove(made.folder / "deck.kcf");
    runTool({CATALOG_DRIVER, "add", made.folder / "deck.kcf", made.file});
  }
}
BENCHMARK(catalogDeck)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

void drawDeckByWayOfPdf(benchmark::State& state) {
  const Deck& made = deck(kCataloged);
  for (auto _ : state) {
    runTool({"soffice", "--headless", "--convert-to", "pdf", "--outdir", made.folder.path(), made.file});
    runTool({"pdftoppm", "-jpeg", "-scale-to", "256", made.folder / "photos.pdf", made.folder / "slide"});
  }
}
BENCHMARK(drawDeckByWayOfPdf)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

}  // namespace
