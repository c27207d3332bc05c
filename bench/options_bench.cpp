// Plug-ins read options many times for each cataloged file, so a read should cost no more than a cached look-up.
#include <benchmark/benchmark.h>

#include "interfaces/options/option_ids.h"
#include "services/options/options_wrapper.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/options_generation.h"
#include "services/preferences/preferences_test_support.h"
#include "services/sets/asset_handling_sets.h"
#include "tests/support/test_runtime.h"

namespace {

// Times the reading of one integer option through a wrapper, and work at the end of a pack list.
// readOption builds the wrapper on the default handling set, fills it with options and then reads
// one chosen id over and over; the captures vary the id and whether a change is announced before
// each read. The list benchmark runs at two lengths, whose times should agree.
constexpr GUID kOwnOption = "0B7E3A52-6C1D-4E8F-9A40-5D2C7B1E9F63"_guid;
constexpr int32_t kOtherOptions = 20;

enum class Cache { kKept, kDropped };

void readOption(benchmark::State& state, const GUID& option, Cache cache) {
  startTestRuntime();
  const PreferencesSession local;
  const auto sets = made<CAssetHandlingSets>(local.preferences, &CPreferences::getAssetHandlingSets);
  CInterfacePtr<IOptions> options;
  COptionsWrapper::createOptionsWrapper(local.preferences.get(), u"module", OptionsModuleType::kPlugIn,
                                        sets->getDefaultSetName(), options.out());
  // Random ids give the wrapper other entries, so that kOwnOption has to be found among 21.
  for (int32_t index = 0; index < kOtherOptions; ++index) options->setOptionIntegerValue(GUID::generate(), index);
  options->setOptionIntegerValue(kOwnOption, 1);

  int32_t value = 0;
  for (auto _ : state) {
    // The announcement lies inside the timed loop, so this figure is its cost plus that of the
    // read after it.
    if (cache == Cache::kDropped) noteOptionsChanged();
    options->getOptionIntegerValue(option, &value);
  }
}
BENCHMARK_CAPTURE(readOption, ofHandlingSet, option_id::kThumbnailSize, Cache::kKept);
BENCHMARK_CAPTURE(readOption, ofHandlingSetAfterAChange, option_id::kThumbnailSize, Cache::kDropped);
BENCHMARK_CAPTURE(readOption, ofApplication, option_id::kWhileCataloging, Cache::kKept);
BENCHMARK_CAPTURE(readOption, ofModule, kOwnOption, Cache::kKept);

/// Neither appending to an in-process list nor reaching its last item may depend on its length.
void appendReadAndDeleteLast(benchmark::State& state) {
  startTestRuntime();
  const auto length = static_cast<int32_t>(state.range(0));
  const auto list = rpkNewList();
  for (int32_t index = 0; index < length; ++index) list->listAppendPack(rpkNewRec());
  for (auto _ : state) {
    list->listAppendPack(rpkNewRec());
    // Counting from zero, the item just appended has the index length: with 100 items it is number
    // 100 of 101. Deleting it again lets each pass start from the same list.
    benchmark::DoNotOptimize(prefs::itemAt(list, length));
    list->listDeleteItem(length);
  }
}
BENCHMARK(appendReadAndDeleteLast)->Arg(100)->Arg(100'000);

}  // namespace
