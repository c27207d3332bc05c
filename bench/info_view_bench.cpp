// Selecting a million records must not freeze a window with an information panel. The time is that until the panel
// shows them; "longest_ms" is the longest that the window is then kept from its events while it compares their values.
#include <benchmark/benchmark.h>

#include "apps/folionix/info/info_test_support.h"
#include "framework/commander/commands.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

using namespace info_testing;

namespace {

constexpr std::chrono::seconds kWatchedTime{2};

double longestEventMilliseconds(InfoDesk& desk) {
  using Clock = std::chrono::steady_clock;
  std::chrono::duration<double, std::milli> longest{};
  for (const auto end = Clock::now() + kWatchedTime; Clock::now() < end;) {
    const auto start = Clock::now();
    desk.application.HandleNextEvent(false);
    longest = std::max<decltype(longest)>(longest, Clock::now() - start);
  }
  return longest.count();
}

void selectAll(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Large.kcf";
  {
    records_testing::OpenCatalog catalog(path);
    for (int64_t index = 0; index < state.range(); ++index) catalog.add(CXString::fromNumber(index));
    catalog.collection->close();
  }
  InfoDesk desk({path});
  // What a new window does only once is not measured.
  longestEventMilliseconds(desk);
  for (auto _ : state) {
    state.PauseTiming();
    desk.show({});
    state.ResumeTiming();
    desk.window->DoMenuCommand(kCmd_SelectAll);
    desk.view().SyncToSelection(true);
  }
  state.counters["longest_ms"] = longestEventMilliseconds(desk);
}

BENCHMARK(selectAll)->Arg(1'000)->Arg(1'000'000)->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace
