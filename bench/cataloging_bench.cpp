// Whole runs of catalog-driver over copies of one file, beside other programs that make thumbnails of the same files:
// on one processor, and on all of them. "cpu_ms" is the processor time of the programs, which holds also on a busy
// machine.
#include <benchmark/benchmark.h>
#include <sched.h>
#include <sys/resource.h>

#include <cstdlib>
#include <filesystem>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

// Picture, Text, Document and Video all offer `format` and `bytes()`, which is what wholeRun asks
// of a source. A new kind of source needs no more than these two.
struct Picture {
  const char* format;
  const char* arguments;

  std::vector<uint8_t> bytes() const { return makePicture(arguments, format); }
};

struct Text {
  const char* format = "txt";

  // Makes 300 numbered lines, which differ in nothing but their number.
  std::vector<uint8_t> bytes() const {
    std::string text;
    for (int line = 0; line < 300; ++line) {
      text += std::to_string(line) + ": the quick brown fox jumps over the lazy dog\n";
    }
    return {text.begin(), text.end()};
  }
};

struct Document {
  const char* format;
  const char* path;

  std::vector<uint8_t> bytes() const {
    const std::string file = readTestFile(path);
    return {file.begin(), file.end()};
  }
};

/// High definition, with a cut every two seconds.
struct Video {
  const char* seconds;
  const char* format = "mp4";

  // Every two seconds the hue turns by another 90 degrees, and every other stretch is negated. At
  // t=5, floor(t/2) is 2, so the hue is turned by 180 degrees and nothing is negated. A video of
  // "2" seconds thus has no cut, and one of "30" has 14.
  std::vector<uint8_t> bytes() const {
    const TempFolder folder;
    const std::string source = std::string("testsrc2=s=1920x1080:r=25:d=") + seconds;
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", source, "-vf",
             "hue=h=90*floor(t/2),negate=enable='mod(floor(t/2),2)',noise=alls=12:allf=t", "-preset", "veryfast",
             "-pix_fmt", "yuv420p", folder / "a.mp4"});
    // Read into memory here, because the temporary folder goes away when the function returns.
    const std::string file = folder.read("a.mp4");
    return {file.begin(), file.end()};
  }
};

constexpr Document kPdf{"pdf", PDF_FIXTURES "/object_streams.pdf"};
constexpr Document kWord{"doc", OFFICE_FIXTURES "/report.doc"};

constexpr Picture kCameraJpeg{"jpg", "-seed 1 -size 400x300 plasma: -resize 1000% -quality 90"};
constexpr Document kDrawing{"wmf", METAFILE_FIXTURES "/drawing.wmf"};
constexpr Picture kSmallJpeg{"jpg", "-seed 1 -size 32x32 plasma: -quality 90"};
constexpr Picture kSmallPng{"png", "-seed 1 -size 32x32 plasma: -depth 8"};

constexpr char kCatalog[] = "\"$PROGRAMS/catalog-driver\" add c.kcf files > /dev/null";
constexpr char kCatalogWithText[] =
    "\"$PROGRAMS/catalog-driver\" add c.kcf --set 'Standard with Document Text' files > /dev/null";
/// Each of these looks at every file.
constexpr char kDrawingFilters[] =
    "Filters/EpsReader.so Filters/QuarkDocReader.so Filters/WmfReader.so Filters/InddReader.so Filters/FhDocReader.so";
constexpr char kCompanionConverters[] = "AssetStores/OpiConverter.so AssetStores/DcsConverter.so";
// `sed` adds the declaration of the xlink prefix to the svg element, with `&` standing for the
// matched text. The shell collects the whole output of `find` before the loop starts, so the new
// PNG files are not drawn in their turn.
constexpr char kDrawnWithLibwmf[] =
    "for file in $(find files -type f); do wmf2svg $file 2> /dev/null | "
    "sed 's|<svg |&xmlns:xlink=\"http://www.w3.org/1999/xlink\" |' | rsvg-convert -w 256 -o $file.png; done";
constexpr char kWords[] = "find files -type f | xargs -n 1 catdoc > words.txt";
constexpr char kCatalogWithScenes[] =
    "\"$PROGRAMS/catalog-driver\" add c.kcf --set 'Standard with Video Scenes' files > /dev/null";
constexpr char kFirstFrames[] =
    "find files -type f | xargs -I {} ffmpeg -nostdin -v error -i {} -frames:v 1 -vf scale=256:-2 {}.png";
// Decodes the video and compares its frames, but the null output writes no file, so finding the
// scenes is what is measured.
constexpr char kSceneFilter[] =
    "find files -type f | xargs -I {} ffmpeg -nostdin -v error -i {} -vf \"select='gt(scene,0.3)'\" -f null -";
/// One process for each processor, with an equal share of the files. `$FILES` is their number.
constexpr char kThumbnails[] =
    "find files -type f | VIPS_CONCURRENCY=1 xargs -P $(nproc) -n $(((FILES - 1) / $(nproc) + 1)) vipsthumbnail -s 256";
// The first page alone is drawn, but the text of all pages is extracted, and that only if the
// drawing succeeded.
constexpr char kFirstPages[] =
    "find files -type f | xargs -P $(nproc) -I {} sh -c 'pdftoppm -l 1 -scale-to 256 {} > {}.ppm && pdftotext {} "
    "{}.txt'";

enum class Processors { kOne, kAll };

// wholeRun spreads the files over numbered subfolders: file 1234 goes into files/2.
constexpr int64_t kFilesInAFolder = 500;

// The system counts children here once they have ended and been waited for, together with the
// descendants they waited for. The sum grows over the life of the process, so wholeRun takes the
// difference of two readings.
double childrensMilliseconds() {
  rusage usage{};
  getrusage(RUSAGE_CHILDREN, &usage);
  // A time of 1 s and 250,000 µs becomes 1250 ms.
  const auto milliseconds = [](timeval time) { return double(time.tv_sec) * 1e3 + double(time.tv_usec) / 1e3; };
  return milliseconds(usage.ru_utime) + milliseconds(usage.ru_stime);
}

/// Copies the programs without some plug-ins.
std::string programsWithout(const std::string& plugIns) {
  const std::string programs = std::filesystem::path(CATALOG_DRIVER).parent_path();
  const std::string copy = programs + "-without-some";
  // `cp -al` makes hard links instead of copying contents, so `rm` takes away names in the copy
  // and leaves the original plug-ins in place. The first `rm -rf` clears what an interrupted run
  // may have left. `plugIns` stands unquoted because it holds several names separated by spaces,
  // and a name that does not exist makes the script fail.
  const std::string script =
      "rm -rf '" + copy + "' && cp -al '" + programs + "' '" + copy + "' && cd '" + copy + "' && rm " + plugIns;
  if (std::system(script.c_str()) != 0) throw std::runtime_error("cannot copy the programs");
  return copy;
}

// Fills a folder with equal files, builds one shell script around `command`, and times that script
// alone. With `missingPlugIns`, the command runs from a reduced copy of the programs, which is
// removed afterwards.
template <class Source>
void wholeRun(benchmark::State& state, Source source, const char* command, Processors processors,
              const char* missingPlugIns = nullptr) {
  startTestRuntime();
  const TempFolder folder;
  const int64_t files = state.range(0);
  // The content is made once and written `files` times, so that costly sources such as Video
  // encode one file and no more.
  const auto bytes = source.bytes();
  for (int64_t index = 0; index < files; ++index) {
    folder.write("files/" + std::to_string(index / kFilesInAFolder) + '/' + std::to_string(index) + '.' + source.format,
                 {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }
  const std::string programs =
      missingPlugIns ? programsWithout(missingPlugIns) : std::filesystem::path(CATALOG_DRIVER).parent_path().string();
  // Sets the two variables that the commands refer to. The steps are joined by `&&`, so a failed
  // `cd` ends the script before anything runs in the wrong folder.
  std::string script =
      "cd '" + folder.path() + "' && FILES=" + std::to_string(files) + " && PROGRAMS='" + programs + "' && ";
  // `nproc` reports the processors a process may use, so after this pinning it yields 1, and
  // kThumbnails gives all files to one process. Without it, 400 files on 8 processors make shares
  // of (399 / 8) + 1 = 50.
  if (processors == Processors::kOne) script += "taskset -pc " + std::to_string(sched_getcpu()) + " $$ > /dev/null && ";
  script += command;

  // Read after programsWithout, whose shell commands are children too and would otherwise be
  // counted.
  const double before = childrensMilliseconds();
  for (auto _ : state) {
    if (std::system(script.c_str()) != 0) state.SkipWithError("the run failed");
  }
  // Not divided by the iterations, so it is the cost of one run only as long as `once` sets a
  // single iteration.
  state.counters["cpu_ms"] = childrensMilliseconds() - before;
  // The condition matters: without missing plug-ins, `programs` is the real folder of the driver.
  if (missingPlugIns) std::filesystem::remove_all(programs);
  state.SetItemsProcessed(files);
}

// One iteration, because a second would find the c.kcf or the thumbnails of the first. Real time
// counts, since the work is done in other processes.
void once(benchmark::internal::Benchmark* run) { run->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond); }

using enum Processors;

BENCHMARK_CAPTURE(wholeRun, catalogJpegs, kCameraJpeg, kCatalog, kOne)->Arg(100)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, vipsJpegs, kCameraJpeg, kThumbnails, kOne)->Arg(100)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogJpegsOnAllCores, kCameraJpeg, kCatalog, kAll)->Arg(400)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, vipsJpegsOnAllCores, kCameraJpeg, kThumbnails, kAll)->Arg(400)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogTexts, Text(), kCatalog, kOne)->Arg(500)->Apply(once);
// The larger number fills 400 subfolders of 500 files.
BENCHMARK_CAPTURE(wholeRun, catalogPngs, kSmallPng, kCatalog, kOne)->Arg(5'000)->Arg(200'000)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, vipsPngs, kSmallPng, kThumbnails, kOne)->Arg(5'000)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogVideos, Video{"2"}, kCatalog, kOne)->Arg(50)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, ffmpegVideos, Video{"2"}, kFirstFrames, kOne)->Arg(50)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogScenes, Video{"30"}, kCatalogWithScenes, kOne)->Arg(1)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, ffmpegScenes, Video{"30"}, kSceneFilter, kOne)->Arg(1)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogSmallJpegs, kSmallJpeg, kCatalog, kOne)->Arg(5'000)->Apply(once);
// Uses the same files and number as catalogSmallJpegs, so the difference between the two is what
// these filters cost for files they do not read.
BENCHMARK_CAPTURE(wholeRun, catalogWithoutDrawingFilters, kSmallJpeg, kCatalog, kOne, kDrawingFilters)
    ->Arg(5'000)
    ->Apply(once);
// Also to be compared with catalogSmallJpegs, this time for the converters.
BENCHMARK_CAPTURE(wholeRun, catalogWithoutCompanions, kSmallJpeg, kCatalog, kOne, kCompanionConverters)
    ->Arg(5'000)
    ->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogDrawings, kDrawing, kCatalog, kOne)->Arg(200)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, drawWithLibwmf, kDrawing, kDrawnWithLibwmf, kOne)->Arg(200)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogWordFiles, kWord, kCatalogWithText, kOne)->Arg(500)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catdocWordFiles, kWord, kWords, kOne)->Arg(500)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, catalogPdfsOnAllCores, kPdf, kCatalogWithText, kAll)->Arg(400)->Apply(once);
BENCHMARK_CAPTURE(wholeRun, popplerPdfsOnAllCores, kPdf, kFirstPages, kAll)->Arg(400)->Apply(once);

}  // namespace
