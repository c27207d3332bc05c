// What extensions in Java cost: how long the program's start waits for them, beside Java alone, and the memory that
// events take while a listener is slow.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstdlib>
#include <stdexcept>

#include "apps/folionix/java/extensions.h"
#include "base/java/java_actions.h"
#include "base/java/java_event.h"
#include "base/system/system_paths.h"
#include "base/xml/xml_files.h"
#include "platform/gui/application.h"
#include "platform/system/file_system.h"
#include "tests/support/temp_folder.h"
#include "tests/support/temp_home.h"
#include "tests/support/test_runtime.h"

namespace {

// The time of a VM that starts, prints its version and ends, for comparison with
// startWithoutAnyExtension. The version goes to the error output, hence the redirection.
void startJava(benchmark::State& state) {
  for (auto _ : state) {
    if (std::system("java -version 2>/dev/null") != 0) throw std::runtime_error("There is no Java.");
  }
}
BENCHMARK(startJava)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

/// Once, since a process has only one VM.
void startWithoutAnyExtension(benchmark::State& state) {
  // Declared first, so that the home outlives the extensions, which are destroyed before it.
  const TempHome home;
  startTestRuntime();
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  gui::ensureApplication();
  const std::string path = configFilePath(ConfigFolder::kUser, "JVMConfig.xml").toUtf8();
  platform::createFolders(platform::parentPath(path));
  // Puts the installed configuration where the user's own is looked for. The folder has to be
  // created first.
  writeTestFile(path, readTestFile(getAppFolderPath().toUtf8() + "/java/JVMConfig.xml"));
  // Declared outside the loop, so that taking the extensions down is not part of the measured
  // start.
  std::unique_ptr<JavaExtensions> extensions;
  for (auto _ : state) extensions = JavaExtensions::start([] { return false; });
}
BENCHMARK(startWithoutAnyExtension)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// Nothing takes events out of the queue, so all of them are waiting when the memory is read, as
// behind a listener that does not keep up.
void queueRecordEvents(benchmark::State& state) {
  constexpr int32_t kEvents = 1'000'000;
  for (auto _ : state) {
    JavaActions waiting;
    const size_t before = mallinfo2().uordblks;
    for (int32_t record = 0; record < kEvents; ++record) {
      waiting.post(
          newJavaEvent([window = 1, record, catalog = 1] { benchmark::DoNotOptimize(window + record + catalog); }));
    }
    // Read while the events are still queued. A growth of 48,000,000 bytes would mean 48 for each
    // event. `waiting` is emptied afterwards, at the end of the iteration.
    state.counters["bytes_per_event"] = static_cast<double>(mallinfo2().uordblks - before) / kEvents;
  }
  state.SetItemsProcessed(state.iterations() * kEvents);
}
BENCHMARK(queueRecordEvents)->Unit(benchmark::kMillisecond);

}  // namespace
