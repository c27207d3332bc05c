// The set operations of ID lists beside the standard library's, and the growth of memory streams.
#include <benchmark/benchmark.h>

#include <random>

#include "base/runtime/runtime.h"
#include "base/values/value_objects.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/id_list.h"

namespace {

using IDs = std::vector<int32_t>;
using Iterator = IDs::const_iterator;
using StandardOperation = IDs::iterator (*)(Iterator, Iterator, Iterator, Iterator, IDs::iterator);

// The static is made at the first call and lives until the process ends, so each benchmark may
// call this.
void startRuntime() { static const Runtime runtime; }

/// Two of these share about half their IDs.
IDs millionIDs(unsigned seed) {
  std::mt19937 random(seed);
  IDs ids(1'000'000);
  // Each ID is 1 to 3 above the one before, so the list is ascending without duplicates, as the
  // standard set operations require. The average step of 2 means that a list holds about half of
  // the numbers it spans.
  std::ranges::generate(ids, [&, id = 0]() mutable { return id += 1 + random() % 3; });
  return ids;
}

// The operation works on the result list itself, so each iteration first restores it from the
// first list, with the timer stopped.
void idList(benchmark::State& state, HRESULT (IIDList::*operation)(IIDList*)) {
  startRuntime();
  const auto first = newIDList(millionIDs(1));
  const auto second = newIDList(millionIDs(2));
  const auto result = newIDList();
  for (auto _ : state) {
    state.PauseTiming();
    result->copyFrom(first);
    state.ResumeTiming();
    (result.get()->*operation)(second);
  }
}
BENCHMARK_CAPTURE(idList, unite, &IIDList::unite)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(idList, subtract, &IIDList::subtract)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(idList, intersect, &IIDList::intersect)->Unit(benchmark::kMillisecond);

void standard(benchmark::State& state, StandardOperation operation) {
  const IDs first = millionIDs(1);
  const IDs second = millionIDs(2);
  // A union of lists without a common ID needs the sum of both sizes, and the other two operations
  // need less. Allocating it here keeps that out of the measured time.
  IDs result(first.size() + second.size());
  for (auto _ : state) {
    benchmark::DoNotOptimize(operation(first.begin(), first.end(), second.begin(), second.end(), result.begin()));
  }
}
// The parameter type StandardOperation selects which instance of the overloaded template is meant.
BENCHMARK_CAPTURE(standard, unite, std::set_union)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(standard, subtract, std::set_difference)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(standard, intersect, std::set_intersection)->Unit(benchmark::kMillisecond);

/// Many small writes. The larger stream also pays for fresh pages from the system.
void memoryStreamGrowth(benchmark::State& state) {
  startRuntime();
  const std::array<uint8_t, 64> piece{};
  for (auto _ : state) {
    const auto stream = newMemoryStream();
    // A new stream for each iteration makes it grow from empty again. For 4 MB that takes
    // 4,194,304 / 64 = 65,536 writes.
    for (int64_t size = 0; size < state.range(); size += piece.size()) stream->write(piece.data(), piece.size());
  }
  state.SetBytesProcessed(state.iterations() * state.range());
}
BENCHMARK(memoryStreamGrowth)->Arg(4 << 20)->Arg(64 << 20)->Unit(benchmark::kMillisecond);

}  // namespace
