// A presentation of 30 photographs: cataloged with its slides, and beside that, printed by LibreOffice.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

/// Made by the program itself.
struct Deck {
  Deck() {
    startTestRuntime();
    for (const char* name : {"photos", "deck"}) std::filesystem::create_directory(folder / name);
    for (int i = 0; i < 30; ++i) {
      runTool({"convert", "-size", "1800x1200", "plasma:fractal", "-quality", "90",
               folder / ("photos/" + std::to_string(i) + ".jpg")});
    }
    runTool({CATALOG_DRIVER, "add", folder / "photos.kcf", folder / "photos"});
    runTool({CATALOG_DRIVER, "deck", folder / "photos.kcf", folder / "deck", "FileName=photos ScaleD"});
  }

  const TempFolder folder;
  const std::string file = folder / "deck/photos.ppt";
};

const Deck& deck() {
  static const Deck made;
  return made;
}

/// At most ten times what the other program takes.
void catalogDeck(benchmark::State& state) {
  const Deck& made = deck();
  for (auto _ : state) {
    std::filesystem::remove(made.folder / "deck.kcf");
    runTool({CATALOG_DRIVER, "add", made.folder / "deck.kcf", made.file});
  }
}
BENCHMARK(catalogDeck)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

void convertDeckToPdf(benchmark::State& state) {
  const Deck& made = deck();
  for (auto _ : state) {
    runTool({"soffice", "--headless", "--convert-to", "pdf", "--outdir", made.folder.path(), made.file});
  }
}
BENCHMARK(convertDeckToPdf)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

}  // namespace
