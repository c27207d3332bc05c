// New files of a 24-megapixel photograph, each beside a widely used program that makes the same.
#include <benchmark/benchmark.h>

#include "base/values/value_objects.h"
#include "platform/media/still_image.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/sdk/pixmaps/color_sync_pixmap.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

// The pictures that all benchmarks here share. Their folder lives as long as this object.
struct Photograph {
  Photograph() {
    startTestRuntime();
    runTool({"convert", "-size", "6000x4000", "plasma:fractal", "-quality", "90", large});
    // Fits the picture into the box and keeps its proportions, so 6000x4000 becomes 1000x667.
    runTool({"convert", large, "-resize", "1000x1000", small});
  }

  // Must stay the first member: the paths below are built from it, and members are initialized in
  // the order of their declaration.
  const TempFolder folder;
  const std::string large = folder / "large.jpg";
  const std::string small = folder / "small.jpg";
  const std::string result = folder / "result.jpg";
};

// Makes the files at the first call and keeps them until the process ends. The first call also
// starts the test runtime, which `convert` relies on its callers for.
const Photograph& photograph() {
  static const Photograph made;
  return made;
}

// Times the whole way from opening the file to writing the result, so decoding counts as it does
// for the other program. The result goes into a memory stream that is then dropped.
void convert(benchmark::State& state, const std::string& path, const CXString& parameters) {
  for (auto _ : state) {
    const auto source = media::openFileSource(path);
    auto image = media::StillImage::open(*source);
    auto picture = image->drawForProfile();
    // Takes over the drawn picture, so `picture` must not be used after this line.
    const auto pixmap = makeObject<CColorSyncPixmap>(std::move(*picture), IccColorSpace::kRgb, image->iccProfile());
    if (!WritePixmapToStream(*rowsOf(pixmap.as<IICCPixmap>()), *CParameters::read(parameters), {}, newMemoryStream())) {
      state.SkipWithError("failed");
    }
  }
}

/// At most half of what the other program takes.
void shrinkPhotograph(benchmark::State& state) {
  // photograph() is evaluated before `convert` begins, so making the files is not timed.
  convert(state, photograph().large, u"Width=1000 Height=1000 BBox=1 Resolution=72");
}
BENCHMARK(shrinkPhotograph)->Unit(benchmark::kMillisecond)->UseRealTime();

void shrinkWithImageMagick(benchmark::State& state) {
  const Photograph& files = photograph();
  for (auto _ : state) {
    // Held to one thread. Starting the program and writing the result file are part of its time.
    runTool({"convert", "-limit", "thread", "1", files.large, "-resize", "1000x1000", "-quality", "100", files.result});
  }
}
BENCHMARK(shrinkWithImageMagick)->Unit(benchmark::kMillisecond)->UseRealTime();

/// At most what the other program takes.
void blurWidely(benchmark::State& state) {
  // Starts from the small file, which is already 1000 pixels wide, so the blur is the larger part
  // of the work.
  convert(state, photograph().small, u"Width=1000 Height=1000 BBox=1 Resolution=300 Filter=Gauss FilterSize=l");
}
BENCHMARK(blurWidely)->Unit(benchmark::kMillisecond)->UseRealTime();

void blurWithImageMagick(benchmark::State& state) {
  const Photograph& files = photograph();
  // A radius of 30 pixels and a sigma of 10.
  for (auto _ : state) runTool({"convert", files.small, "-gaussian-blur", "30x10", files.result});
}
BENCHMARK(blurWithImageMagick)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
