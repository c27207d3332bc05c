// Decoding and converting 1080p H.264 for the screen. "speed" is how many times faster than real time that is.
#include <benchmark/benchmark.h>

#include "platform/media/movie_readers.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

constexpr double kSeconds = 4;

const std::string& clipPath() {
  static const TempFolder folder;
  static const std::string path = [] {
    const std::string clip = folder / "clip.mp4";
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", "testsrc2=1920x1080:30:4,noise=alls=8:allf=t",
             "-preset", "veryfast", "-b:v", "15M", clip});
    return clip;
  }();
  return path;
}

void Play1080p(benchmark::State& state) {
  const auto source = media::openFileSource(clipPath());
  auto reader = media::FrameReader::open(*source, "mp4");
  if (!reader) return state.SkipWithError("The clip does not open");
  const auto height = static_cast<uint32_t>(state.range(0));
  for (auto _ : state) {
    media::FrameReader& frames = **reader;
    for (frames.seek(0); frames.nextTime(); frames.advance()) {
      benchmark::DoNotOptimize(frames.render({height * 16 / 9, height}));
    }
  }
  state.counters["speed"] = {kSeconds, benchmark::Counter::kIsIterationInvariantRate};
}
BENCHMARK(Play1080p)->Arg(1080)->Arg(720)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
