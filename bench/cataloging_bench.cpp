// Whole runs of catalog-driver over copies of one picture, beside vipsthumbnail over the same files.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

struct Picture {
  const char* format;
  const char* arguments;
};

constexpr Picture kCameraJpeg{"jpg", "-size 400x300 plasma: -resize 1000% -quality 90"};
constexpr Picture kSmallPng{"png", "-size 32x32 plasma: -depth 8"};
constexpr char kCatalog[] = "'" CATALOG_DRIVER "' add c.kcf files > /dev/null";
constexpr char kThumbnails[] = "find files -type f | VIPS_CONCURRENCY=1 xargs vipsthumbnail -s 256";
constexpr int64_t kFilesInAFolder = 500;

void wholeRun(benchmark::State& state, Picture picture, const char* command) {
  startTestRuntime();
  const TempFolder folder;
  const auto bytes = makePicture(picture.arguments, picture.format);
  for (int64_t index = 0; index < state.range(0); ++index) {
    folder.write(
        "files/" + std::to_string(index / kFilesInAFolder) + '/' + std::to_string(index) + '.' + picture.format,
        {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }
  for (auto _ : state) {
    if (std::system(("cd '" + folder.path() + "' && " + command).c_str()) != 0) state.SkipWithError("the run failed");
  }
  state.SetItemsProcessed(state.range(0));
}

void once(benchmark::internal::Benchmark* run) { run->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond); }

BENCHMARK_CAPTURE(wholeRun, catalogJpegs, kCameraJpeg, kCatalog)->Arg(50)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, vipsJpegs, kCameraJpeg, kThumbnails)->Arg(50)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogPngs, kSmallPng, kCatalog)->Arg(5'000)->Arg(200'000)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, vipsPngs, kSmallPng, kThumbnails)->Arg(5'000)->Apply(once);

}  // namespace
