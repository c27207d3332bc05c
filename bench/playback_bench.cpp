// Playing 1080p H.264 at 30 frames a second.
#include <benchmark/benchmark.h>

#include "apps/folionix/preview/movie_object_view.h"
#include "platform/media/movie_readers.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

// Makes a clip with ffmpeg once and measures it in two ways: rendering its frames in a bare loop,
// and playing it in a window through the event loop. Both results are worked out from kSeconds,
// which must therefore equal the duration in the ffmpeg arguments.
constexpr double kSeconds = 4;

const std::string& clipPath() {
  // Declared before the path, the folder exists when the clip is written and outlives it.
  static const TempFolder folder;
  static const std::string path = [] {
    const std::string clip = folder / "clip.mp4";
    // Four seconds at 30 frames make 120 frames. The noise changes from frame to frame, which
    // keeps the encoder from shrinking the pattern to almost nothing.
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", "testsrc2=1920x1080:30:4,noise=alls=8:allf=t",
             "-preset", "veryfast", "-b:v", "15M", clip});
    return clip;
  }();
  return path;
}

/// Decoding and converting alone. "speed" is how many times faster than real time that is.
void Play1080p(benchmark::State& state) {
  const auto source = media::openFileSource(clipPath());
  auto reader = media::FrameReader::open(*source, "mp4");
  if (!reader) return state.SkipWithError("The clip does not open");
  const auto height = static_cast<uint32_t>(state.range(0));
  for (auto _ : state) {
    media::FrameReader& frames = **reader;
    // The last pass left the reader at the end, so each one goes back to the start.
    for (frames.seek(0); frames.nextTime(); frames.advance()) {
      // Multiplying first keeps the width exact: 720 * 16 / 9 is 1280, while 16 / 9 alone would be
      // 1.
      benchmark::DoNotOptimize(frames.render({height * 16 / 9, height}));
    }
  }
  // If a pass over the four seconds takes half a second, this shows 8.
  state.counters["speed"] = {kSeconds, benchmark::Counter::kIsIterationInvariantRate};
}
BENCHMARK(Play1080p)->Arg(1080)->Arg(720)->UseRealTime()->Unit(benchmark::kMillisecond);

class CountingView final : public CQuickTimeView {
 public:
  explicit CountingView(ZT_Window* window) : CQuickTimeView(window, window, {ZT_ZERO_POINT, window->GetSize()}) {}

  int64_t framesPainted = 0;

 private:
  void ShowFrame() override {
    GetPlatformWindow()->invalidate();
    hasNewFrame_ = true;
  }

  void OnDrawSelf(ZT_Region& region) override {
    CQuickTimeView::OnDrawSelf(region);
    // Clearing the flag leaves out repaints without a new frame, and several frames before one
    // paint count once.
    framesPainted += std::exchange(hasNewFrame_, false);
  }

  bool hasNewFrame_ = false;
};

/// In a window, by the clock. "fps" is how many different frames were painted in a second.
void Show1080p(benchmark::State& state) {
  startTestRuntime();
  const auto source = media::openFileSource(clipPath());
  const auto movie = media::Movie::open(*source, "mp4");
  TestProgram program;
  auto* view = new CountingView(program.openWindow("Movie", {1920, 1080 + MovieBar::kHeight}));
  if (!movie || !view->AttachMovie(**movie)) return state.SkipWithError("The clip does not open");
  // Preparing the movie is waited for here, so that it isn't timed.
  program.runUntil([&] { return !view->GetController()->isBusy(); });
  for (auto _ : state) {
    view->Play();
    while (view->GetController()->isPlaying()) program.application.HandleNextEvent(true);
  }
  // All 120 frames painted give 30. The count is never reset, so this holds for a single iteration
  // only.
  state.counters["fps"] = static_cast<double>(view->framesPainted) / kSeconds;
  state.counters["percent"] = 100.0 * view->GetFullSize().width / 1920;
}
BENCHMARK(Show1080p)->Iterations(1)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
