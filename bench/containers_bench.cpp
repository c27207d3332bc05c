// The cost of one item must not grow with the size of its container, and building packs must scale with threads.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <random>

#include "base/categories/keyword_list.h"
#include "base/containers/list_of.h"
#include "base/pack/pack.h"
#include "base/text/cxstring.h"

namespace {

/// Small runs reuse the allocator's pages. This lets large ones do so too, or they would measure page faults.
constexpr int kKeptBytes = 32 << 20;
// The constant exists for its initializer, which sets the allocator before main starts. Blocks
// below 32 MiB then come from the heap instead of mappings of their own, and freed memory at its
// end is kept.
[[maybe_unused]] const bool kKeepsPages = mallopt(M_MMAP_THRESHOLD, kKeptBytes) && mallopt(M_TRIM_THRESHOLD, INT32_MAX);

// Reports items per second. If the cost of one item is constant, the rate is about the same for
// 10,000 items as for 1,000,000; a rate that drops with the size shows a cost that grows.
template <class Work>
void measurePerItem(benchmark::State& state, Work work) {
  for (auto _ : state) work();
  state.SetItemsProcessed(state.iterations() * state.range());
}

Pack listOfLongs(int64_t count) {
  Pack list = Pack::list();
  for (int32_t i = 0; i < count; ++i) list.appendLong(i);
  return list;
}

void listOfAppend(benchmark::State& state) {
  measurePerItem(state, [&] {
    CListOf<int32_t> list;
    for (int32_t i = 0; i < state.range(); ++i) list.append(i);
    // Keeps the compiler from dropping a list that nobody reads.
    benchmark::DoNotOptimize(list.data());
  });
}

void packAppend(benchmark::State& state) {
  measurePerItem(state, [&] { listOfLongs(state.range()); });
}

// The list is built before timing, and the callback does nothing, so what remains is the walk over
// the items.
void packEnumerate(benchmark::State& state) {
  const Pack list = listOfLongs(state.range());
  const auto visit = [](int32_t, FourCC, int32_t, const void*, void*, bool*) { return true; };
  measurePerItem(state, [&] { upkListEnumerate(list.bytes().data(), list.bytes().size(), visit, nullptr); });
}

// Asks for every item by its index. If each call searched from the start of the list, the whole
// would be quadratic and the rate would collapse at the larger size.
void packReadByIndex(benchmark::State& state) {
  const Pack list = listOfLongs(state.range());
  measurePerItem(state, [&] {
    int32_t value = 0;
    int32_t length = sizeof value;
    for (int32_t i = 0; i < state.range(); ++i) upkListGetIndPtr(list.get(), i, nullptr, &value, &length);
  });
}

// Builds a small record for each item and puts it into the list. It runs on one thread and on
// eight, so a lock or allocator that the threads have to share would show.
void packBuild(benchmark::State& state) {
  measurePerItem(state, [&] {
    Pack list = Pack::list();
    for (int32_t i = 0; i < state.range(); ++i) {
      Pack record = Pack::record();
      record.putLong("RcID"_fcc, i);
      record.putString("Name"_fcc, u"IMG_0001.jpg");
      list.appendPack(record);
    }
  });
}

/// Includes the first count of rows, which puts the categories into order.
void categoriesAdd(benchmark::State& state) {
  // The names are made before timing, and the fixed seed gives the same ones on every run.
  std::mt19937 random(1);
  std::vector<CXString> names;
  for (int32_t i = 0; i < state.range(); ++i) names.emplace_back("Category " + std::to_string(random()));
  measurePerItem(state, [&] {
    const KeywordListPtr list = makeKeywordList();
    // A hundred categories in a row get the same second argument: 0 for the first hundred, 2 for i
    // from 200 to 299. It is always smaller than the i + 1 of the same call.
    for (int32_t i = 0; i < state.range(); ++i) dkwNewKeyword(list.get(), i / 100, i + 1, names[i], 0);
    dkwCountKeywords(list.get(), true);
  });
}

BENCHMARK(listOfAppend)->Arg(10'000)->Arg(1'000'000);
BENCHMARK(packAppend)->Arg(10'000)->Arg(1'000'000);
BENCHMARK(packEnumerate)->Arg(10'000)->Arg(1'000'000);
BENCHMARK(packReadByIndex)->Arg(10'000)->Arg(1'000'000);
// Real time, since with several threads the sum of their processor time would hide waiting.
BENCHMARK(packBuild)->Arg(100)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(categoriesAdd)->Arg(10'000)->Arg(100'000);

}  // namespace
