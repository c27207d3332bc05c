// What one change costs in a sorted collection of two catalogs, with 10,000 records and with 1,000,000.
#include <benchmark/benchmark.h>

#include <map>
#include <random>

#include "access/collections/collections_test_support.h"
#include "tests/support/test_runtime.h"

using namespace collections_testing;

namespace {

int32_t randomRank() {
  static std::mt19937 random(1);
  return static_cast<int32_t>(random() % 100'000'000);
}

Library& libraryOf(int64_t records) {
  startTestRuntime();
  static std::map<int64_t, Library> libraries;
  const auto [entry, isNew] = libraries.try_emplace(records, 2);
  Library& library = entry->second;
  if (isNew) {
    for (int64_t i = 0; i < records; ++i) library.members[i % 2].add(kRank, randomRank());
    library.join();
    library.sort(kRankUID);
    // The first search builds the items' index.
    library.collection->getAssetTagPosition(library.members[0].id, 1, nullptr);
  }
  return library;
}

void addChangeAndDelete(benchmark::State& state) {
  Member& member = libraryOf(state.range()).members[0];
  const auto table = member.table();
  for (auto _ : state) {
    const int32_t id = member.add(kRank, randomRank());
    table->updateRecord(id, record(kRank, randomRank()));
    table->deleteRecord(id);
  }
}

void findAll(benchmark::State& state) {
  Library& library = libraryOf(state.range());
  for (auto _ : state) library.collection->findAllRecords();
}

BENCHMARK(addChangeAndDelete)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(findAll)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
