// Whole runs of catalog-driver over ZIP archives, beside the programs that pack and unpack them, all on one processor.
#include <benchmark/benchmark.h>
#include <sched.h>

#include <cstdlib>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

// The value keeps its own single quotes, and a plain `$driver` would take them as part of the
// program's name. `eval` parses the value once more, so a path with spaces stays one word.
constexpr char kDriver[] = "driver=\"'" CATALOG_DRIVER "'\"; ";

// The fixed seed makes the same picture on every run: 400x300 pixels enlarged tenfold, so
// 4000x3000.
std::string photo() {
  const auto bytes = makePicture("-seed 1 -size 400x300 plasma: -resize 1000% -quality 90", "jpg");
  return {bytes.begin(), bytes.end()};
}

std::string note() { return "a short note"; }

/// Runs `command` beside a folder of equal files, after `prepare`, which is not measured.
void onFiles(benchmark::State& state, std::string (*content)(), const char* prepare, const char* command) {
  startTestRuntime();
  const TempFolder folder;
  const std::string bytes = content();
  const char* const extension = content == photo ? ".jpg" : ".dat";
  for (int64_t file = 0; file < state.range(0); ++file) {
    folder.write("files/" + std::to_string(file) + extension, bytes);
  }
  // `taskset` pins the shell itself, `$$`, and the programs it starts inherit that. The braces
  // send the output of the whole command list to /dev/null, and the status of its last command
  // decides whether the run failed.
  const auto run = [&](const char* what) {
    const std::string script = "cd '" + folder.path() + "' && taskset -pc " + std::to_string(sched_getcpu()) +
                               " $$ > /dev/null && { " + kDriver + what + "; } > /dev/null";
    if (std::system(script.c_str()) != 0) state.SkipWithError("the run failed");
  };
  // Leaves its a.zip, c.kcf or out folder beside the files for `command` to use. If it fails, the
  // benchmark is already skipped and the loop below does not run.
  run(prepare);
  for (auto _ : state) run(command);
  state.SetItemsProcessed(state.range(0));
}

// A second iteration would meet the catalog or folder that the first one left. Real time counts,
// since the work is done in child processes.
void once(benchmark::internal::Benchmark* run) { run->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond); }

constexpr char kZip[] = "zip -qr a.zip files";
constexpr char kCatalogArchive[] = "eval $driver add c.kcf a.zip";
constexpr char kUnzipAndCatalog[] = "unzip -q a.zip -d out && eval $driver add c.kcf out";
// The empty out folder is where kPack writes later.
constexpr char kCatalogFolder[] = "mkdir out; eval $driver add c.kcf files";
constexpr char kPack[] = "eval $driver pack c.kcf out ZipFile=b";
// Catalogs the archive before the clock starts, so that the measured command adds the same archive
// a second time.
constexpr char kCatalogedArchive[] = "zip -qr a.zip files && eval $driver add c.kcf a.zip";

BENCHMARK_CAPTURE(onFiles, catalogArchive, photo, kZip, kCatalogArchive)->Arg(300)->Apply(once);
BENCHMARK_CAPTURE(onFiles, unzipAndCatalog, photo, kZip, kUnzipAndCatalog)->Arg(300)->Apply(once);
BENCHMARK_CAPTURE(onFiles, pack, photo, kCatalogFolder, kPack)->Arg(300)->Apply(once);
BENCHMARK_CAPTURE(onFiles, zip, photo, kCatalogFolder, kZip)->Arg(300)->Apply(once);
BENCHMARK_CAPTURE(onFiles, catalogMembers, note, kZip, kCatalogArchive)->Arg(1'000)->Arg(60'000)->Apply(once);
BENCHMARK_CAPTURE(onFiles, catalogMembersAgain, note, kCatalogedArchive, kCatalogArchive)
    ->Arg(1'000)
    ->Arg(60'000)
    ->Apply(once);

}  // namespace
